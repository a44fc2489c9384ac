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
-- Every user of Lidvar is a login of the server, named "lidvar/ANNA", who can read and write the books; what his group
-- may do among them, only Lidvar holds him to. Two roles hold the rights, and each connection works as one of them:
-- "lidvar", who keeps the books, and "lidvar/administrators", who also keep users and their rights. Nobody has
-- CREATEROLE, whose owner could run any command on the server's computer: logins are made by the functions below.
\set ON_ERROR_STOP on
\set QUIET on
SET client_min_messages = warning;
\if :{?database}
\else
    \set database lidvar
\endif
SELECT :'database' || '/administrators' AS administrators, :'database' || '/ADMIN' AS admin \gset

SELECT format('CREATE ROLE %I NOLOGIN', name)
  FROM (VALUES (:'database'), (:'administrators')) AS wanted(name)
 WHERE NOT EXISTS (SELECT FROM pg_roles WHERE rolname = name) \gexec
GRANT :"database" TO :"administrators";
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
GRANT SELECT ON logins.copies TO :"database";
GRANT USAGE ON SCHEMA logins TO :"database";

-- The name that a user of Lidvar has as a login.
CREATE OR REPLACE FUNCTION logins.login_of(name text) RETURNS name LANGUAGE plpgsql STABLE
SET search_path = pg_catalog, pg_temp AS $$
BEGIN
    IF name IS NULL OR name = '' OR octet_length(current_database() || '/' || name) > 63 OR name = 'administrators' THEN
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
        EXECUTE format('CREATE ROLE %I LOGIN IN ROLE %I', login, current_database());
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

-- Called when the installation's tables were made or changed: what everybody may do with them. Users and rights are for
-- administrators; others may write into their own row what the program notes there, and what is their own business.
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
    EXECUTE format('GRANT UPDATE("@P", "@InUse", "@ConnectionId", "@ForceEnd", "@SessionEnded", "Imie", "Nazwisko",'
                   ' "Symbol", "Miejscowosc", "@LastPassDate", "@PassChange", "@F6") ON bin."USERS" TO %I', everybody);
    ALTER TABLE bin."USERS" ENABLE ROW LEVEL SECURITY;
    DROP POLICY IF EXISTS all_see ON bin."USERS";
    DROP POLICY IF EXISTS own_row ON bin."USERS";
    CREATE POLICY all_see ON bin."USERS" FOR SELECT USING (true);
    EXECUTE 'CREATE POLICY own_row ON bin."USERS" FOR UPDATE USING (' || own || ')';
END $$;

SELECT format('CREATE ROLE %I LOGIN IN ROLE %I, %I', :'admin', :'database', :'administrators')
 WHERE NOT EXISTS (SELECT FROM pg_roles WHERE rolname = :'admin') \gexec
\if :{?password}
    SET password_encryption = 'scram-sha-256';
    ALTER ROLE :"admin" PASSWORD :'password';
\endif
