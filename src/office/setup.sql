-- Prepares a PostgreSQL server (15 or newer) for the books of an office. `lidvar-server` runs it; on a server with
-- another system its administrator does, by psql and as superuser:
--
--     psql -v password=FIRST-PASSWORD-OF-ADMIN -f setup.sql
--
-- There he also makes the copies, sets `ssl = on` and `max_locks_per_transaction = 1024` (for copies of many firms) in
-- postgresql.conf, and lets the office's network in by a line of pg_hba.conf:
--
--     hostssl  lidvar  +lidvar  samenet  scram-sha-256
--
-- Run again after an update of Lidvar it adds what is missing. Without `password` ADMIN keeps the one that he has.
--
-- Every user of Lidvar is a login of the server, named "lidvar/ANNA". Roles hold what he may do there by any program:
--
--     lidvar                    everybody: the general data, and reading in the firms that are open to him
--     lidvar/books              to whom all firms are open; else his group is a role, "lidvar/group 4", with a list
--     lidvar/writers            who may change something in firms
--     lidvar/administrators     own the tables, keep users and their rights, delete firms
--
-- Which rows he sees and changes among these, only Lidvar holds him to. Nobody has CREATEROLE, whose owner could run any
-- command on the server's computer: logins are made by the functions below.
\set ON_ERROR_STOP on
\set QUIET on
SET client_min_messages = warning;
\if :{?database}
\else
    \set database lidvar
\endif
SELECT :'database' || '/administrators' AS administrators, :'database' || '/ADMIN' AS admin,
       :'database' || '/books' AS books, :'database' || '/writers' AS writers \gset
SELECT NOT EXISTS (SELECT FROM pg_roles WHERE rolname = :'writers') AS is_older \gset

SELECT format('CREATE ROLE %I NOLOGIN', name)
  FROM (VALUES (:'database'), (:'administrators'), (:'books'), (:'writers')) AS wanted(name)
 WHERE NOT EXISTS (SELECT FROM pg_roles WHERE rolname = name) \gexec
GRANT :"database", :"books", :"writers" TO :"administrators";
-- All could do all, until ADMIN's program tells what they may.
\if :is_older
    SELECT format('GRANT %I, %I TO %I', :'books', :'writers', rolname)
      FROM pg_roles WHERE rolcanlogin AND starts_with(rolname::text, :'database' || '/') \gexec
\endif
SELECT format('CREATE DATABASE %I OWNER %I TEMPLATE template0 ENCODING ''UTF8'' LOCALE ''C''', :'database', :'administrators')
 WHERE NOT EXISTS (SELECT FROM pg_database WHERE datname = :'database') \gexec
REVOKE ALL ON DATABASE :"database" FROM PUBLIC, :"database";
GRANT CONNECT ON DATABASE :"database" TO :"database"; -- who could make tables or functions could lay traps for ADMIN

\connect :"database"
SET search_path = pg_catalog, pg_temp; -- its owner could have us call functions of his own
SET client_min_messages = warning;
REVOKE ALL ON SCHEMA public FROM PUBLIC;
CREATE SCHEMA IF NOT EXISTS logins;
CREATE TABLE IF NOT EXISTS logins.copies(made timestamptz NOT NULL DEFAULT now()); -- by `lidvar-server --copy`
ALTER TABLE logins.copies ADD COLUMN IF NOT EXISTS has_room boolean NOT NULL DEFAULT true;
GRANT SELECT ON logins.copies TO :"database";
GRANT USAGE ON SCHEMA logins TO :"database";

-- The name that a user of Lidvar has as a login.
CREATE OR REPLACE FUNCTION logins.login_of(name text) RETURNS name LANGUAGE plpgsql STABLE
SET search_path = pg_catalog, pg_temp AS $$
BEGIN
    IF name IS NULL OR name = '' OR octet_length(current_database() || '/' || name) > 63
       OR name ~ '^(administrators|books|writers|restoring|group .*)$' THEN
        RAISE 'no name of a user: %', name USING ERRCODE = 'invalid_parameter_value';
    END IF;
    RETURN current_database() || '/' || name;
END $$;

CREATE OR REPLACE FUNCTION logins.require_administrator() RETURNS void LANGUAGE plpgsql STABLE
SET search_path = pg_catalog, pg_temp AS $$
BEGIN
    IF NOT pg_has_role(session_user, current_database() || '/administrators', 'MEMBER') THEN
        RAISE 'only administrators keep users' USING ERRCODE = 'insufficient_privilege';
    END IF;
END $$;

-- Makes a user's login, or changes it. `verifier` is what the server keeps in place of the password (SCRAM), reckoned by
-- the program: the password itself never comes here. Null keeps the present one, and a new login without it can't be used.
CREATE OR REPLACE FUNCTION logins.keep(name text, verifier text, administrator boolean) RETURNS void LANGUAGE plpgsql
SECURITY DEFINER SET search_path = pg_catalog, pg_temp AS $$
DECLARE
    login name := logins.login_of(name);
    administrators name := current_database() || '/administrators';
BEGIN
    PERFORM logins.require_administrator();
    IF verifier !~ '^SCRAM-SHA-256\$\d+:[A-Za-z0-9+/=]+\$[A-Za-z0-9+/=]+:[A-Za-z0-9+/=]+$' THEN
        RAISE 'not a verifier' USING ERRCODE = 'invalid_parameter_value'; -- the server would take it for a password
    END IF;
    IF NOT EXISTS (SELECT FROM pg_roles WHERE rolname = login) THEN
        EXECUTE format('CREATE ROLE %I LOGIN IN ROLE %I, %I, %I', login, current_database(),
                       current_database() || '/books', current_database() || '/writers');
    END IF;
    IF verifier IS NOT NULL THEN
        EXECUTE format('ALTER ROLE %I PASSWORD %L', login, verifier);
    END IF;
    IF administrator OR name = 'ADMIN' THEN
        EXECUTE format('GRANT %I TO %I', administrators, login);
    ELSIF pg_has_role(login, administrators, 'MEMBER') THEN
        EXECUTE format('REVOKE %I FROM %I', administrators, login);
    END IF;
END $$;

CREATE OR REPLACE FUNCTION logins.rename(old text, fresh text) RETURNS void LANGUAGE plpgsql
SECURITY DEFINER SET search_path = pg_catalog, pg_temp AS $$
BEGIN
    PERFORM logins.require_administrator();
    IF 'ADMIN' IN (old, fresh) THEN
        RAISE 'ADMIN stays' USING ERRCODE = 'invalid_parameter_value';
    END IF;
    EXECUTE format('ALTER ROLE %I RENAME TO %I', logins.login_of(old), logins.login_of(fresh));
END $$;

-- His rows stay, because the books belong to all; who works now goes on until his program ends.
CREATE OR REPLACE FUNCTION logins.remove(name text) RETURNS void LANGUAGE plpgsql
SECURITY DEFINER SET search_path = pg_catalog, pg_temp AS $$
BEGIN
    PERFORM logins.require_administrator();
    IF name = 'ADMIN' THEN
        RAISE 'ADMIN stays' USING ERRCODE = 'invalid_parameter_value';
    END IF;
    EXECUTE format('DROP ROLE IF EXISTS %I', logins.login_of(name));
END $$;

-- Everybody changes his own password.
CREATE OR REPLACE FUNCTION logins.change_own(verifier text) RETURNS void LANGUAGE plpgsql
SECURITY DEFINER SET search_path = pg_catalog, pg_temp AS $$
BEGIN
    IF verifier IS NULL OR verifier !~ '^SCRAM-SHA-256\$\d+:[A-Za-z0-9+/=]+\$[A-Za-z0-9+/=]+:[A-Za-z0-9+/=]+$'
       OR session_user NOT LIKE replace(current_database(), '_', '\_') || '/%' THEN
        RAISE 'not a verifier' USING ERRCODE = 'invalid_parameter_value';
    END IF;
    EXECUTE format('ALTER ROLE %I PASSWORD %L', session_user, verifier);
END $$;

-- Whether he writes in firms, and the group whose list of firms is open to him; null: all are.
CREATE OR REPLACE FUNCTION logins.limit_to(name text, writes boolean, group_number int) RETURNS void LANGUAGE plpgsql
SECURITY DEFINER SET search_path = pg_catalog, pg_temp AS $$
DECLARE
    login name := logins.login_of(name);
    base text := current_database() || '/';
    wanted text[] := ARRAY[CASE WHEN writes THEN base || 'writers' END,
                           coalesce(base || 'group ' || group_number, base || 'books')];
    other text;
BEGIN
    PERFORM logins.require_administrator();
    FOR other IN SELECT r.rolname FROM pg_auth_members m JOIN pg_roles r ON r.oid = m.roleid
                  WHERE m.member = (SELECT oid FROM pg_roles WHERE rolname = login)
                    AND r.rolname <> ALL (array_remove(wanted, NULL)) AND substr(r.rolname, length(base) + 1) ~ '^(books|writers|group )' LOOP
        EXECUTE format('REVOKE %I FROM %I', other, login);
    END LOOP;
    FOREACH other IN ARRAY array_remove(wanted, NULL) LOOP
        IF NOT EXISTS (SELECT FROM pg_auth_members WHERE roleid = (SELECT oid FROM pg_roles WHERE rolname = other)
                                                     AND member = (SELECT oid FROM pg_roles WHERE rolname = login)) THEN
            EXECUTE format('GRANT %I TO %I', other, login);
        END IF;
    END LOOP;
END $$;

-- The firms of a group that doesn't see all: {firm_1,firm_7}.
CREATE OR REPLACE FUNCTION logins.open_firms(group_number int, firms text[]) RETURNS void LANGUAGE plpgsql
SECURITY DEFINER SET search_path = pg_catalog, pg_temp AS $$
DECLARE
    role name := current_database() || '/group ' || group_number;
    firm name;
BEGIN
    PERFORM logins.require_administrator();
    IF NOT EXISTS (SELECT FROM pg_roles WHERE rolname = role) THEN
        EXECUTE format('CREATE ROLE %I NOLOGIN', role);
    END IF;
    FOR firm IN SELECT nspname FROM pg_namespace
                 WHERE nspname ~ '^firm_' AND has_schema_privilege(role, oid, 'USAGE') <> (nspname = ANY (firms)) LOOP
        IF firm = ANY (firms) THEN
            EXECUTE format('GRANT USAGE ON SCHEMA %I TO %I', firm, role);
        ELSE
            EXECUTE format('REVOKE USAGE ON SCHEMA %I FROM %I', firm, role);
        END IF;
    END LOOP;
END $$;

-- Called when a firm's tables were made or changed. Who only reads there still highlights rows, keeps his own conditions,
-- and has the program note what it does.
CREATE OR REPLACE FUNCTION logins.guard_firm(firm text) RETURNS void LANGUAGE plpgsql
SECURITY DEFINER SET search_path = pg_catalog, pg_temp AS $$
DECLARE
    everybody name := current_database();
    one record;
BEGIN
    IF firm !~ '^firm_[0-9a-z_]+$' THEN
        RAISE 'no firm: %', firm USING ERRCODE = 'invalid_parameter_value';
    END IF;
    EXECUTE format('REVOKE USAGE ON SCHEMA %I FROM %I', firm, everybody);
    EXECUTE format('GRANT USAGE ON SCHEMA %I TO %I', firm, everybody || '/books');
    EXECUTE format('REVOKE INSERT, UPDATE, DELETE, TRUNCATE ON ALL TABLES IN SCHEMA %I FROM %I', firm, everybody);
    EXECUTE format('GRANT INSERT, UPDATE, DELETE, TRUNCATE ON ALL TABLES IN SCHEMA %I TO %I', firm, everybody || '/writers');
    FOR one IN SELECT c.relname, a.attname FROM pg_class c LEFT JOIN pg_attribute a ON a.attrelid = c.oid AND a.attname = '@P'
                WHERE c.relnamespace = firm::regnamespace AND c.relkind = 'r' LOOP
        IF one.relname = 'QUERY' OR one.relname LIKE 'lidvar\_%' THEN
            EXECUTE format('GRANT INSERT, UPDATE, DELETE ON %I.%I TO %I', firm, one.relname, everybody);
        ELSIF one.attname IS NOT NULL THEN
            EXECUTE format('GRANT UPDATE("@P") ON %I.%I TO %I', firm, one.relname, everybody);
        END IF;
    END LOOP;
END $$;

-- Called when the installation's tables were made or changed: what everybody may do with them. Users, rights and the end
-- of firms are for administrators; others may write into their own row what the program notes there, and what is their
-- own business.
CREATE OR REPLACE FUNCTION logins.guard() RETURNS void LANGUAGE plpgsql
SECURITY DEFINER SET search_path = pg_catalog, pg_temp AS $$
DECLARE
    everybody name := current_database();
    own text := format('"Nazwa" COLLATE "C" = substr(session_user, %s)', length(current_database()) + 2);
BEGIN
    PERFORM logins.require_administrator();
    EXECUTE format('GRANT USAGE ON SCHEMA bin TO %I', everybody);
    EXECUTE format('GRANT SELECT, INSERT, UPDATE, DELETE ON ALL TABLES IN SCHEMA bin TO %I', everybody);
    EXECUTE format('GRANT USAGE, SELECT, UPDATE ON ALL SEQUENCES IN SCHEMA bin TO %I', everybody);
    EXECUTE format('REVOKE INSERT, UPDATE, DELETE ON bin."USERS", bin."RIGHTS", bin."TBRIGHTS" FROM %I', everybody);
    EXECUTE format('REVOKE DELETE ON bin."FIRM" FROM %I', everybody);
    EXECUTE format('GRANT UPDATE("@P", "@InUse", "@ConnectionId", "@ForceEnd", "@SessionEnded", "Imie", "Nazwisko",'
                   ' "Symbol", "Miejscowosc", "@LastPassDate", "@PassChange", "@F6") ON bin."USERS" TO %I', everybody);
    ALTER TABLE bin."USERS" ENABLE ROW LEVEL SECURITY;
    DROP POLICY IF EXISTS all_see ON bin."USERS";
    DROP POLICY IF EXISTS own_row ON bin."USERS";
    CREATE POLICY all_see ON bin."USERS" FOR SELECT USING (true);
    EXECUTE 'CREATE POLICY own_row ON bin."USERS" FOR UPDATE USING (' || own || ')';
END $$;

SELECT format('SELECT logins.guard_firm(%L)', nspname) FROM pg_namespace WHERE nspname ~ '^firm_' \gexec
SELECT 'SELECT logins.guard()' WHERE to_regclass('bin."USERS"') IS NOT NULL \gexec
SELECT format('CREATE ROLE %I LOGIN IN ROLE %I, %I', :'admin', :'database', :'administrators')
 WHERE NOT EXISTS (SELECT FROM pg_roles WHERE rolname = :'admin') \gexec
\if :{?password}
    SET password_encryption = 'scram-sha-256';
    ALTER ROLE :"admin" PASSWORD :'password';
\endif
