#pragma once

/// How many attachments take what doesn't fit on a form: the form has room for `onForm` of them.
constexpr int attachmentCount(int count, int onForm, int onAttachment)
{
    return count <= onForm ? 0 : (count - onForm + onAttachment - 1) / onAttachment;
}
