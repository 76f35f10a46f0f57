-- The role with which the web app's services work for a signed-in person.
--
-- People hold a token of the role `authenticated`: with it anybody can send any request, so it reads and writes only what
-- their phone itself does. The services ask first what the person may do, and then write with `firm_service`. The row
-- access rules hold for it as they do for the person: a forgotten filter shows no other firm's row.
--
-- The services sign its tokens themselves, with the claims of the person's own. No such token leaves them.
do $$
begin
  create role firm_service nologin;
  grant authenticated to firm_service;
  if exists (select from pg_catalog.pg_roles where rolname = 'authenticator') then
    grant firm_service to authenticator;
  end if;
-- Roles belong to the whole server: another database on it may have made this one.
exception when duplicate_object or unique_violation then null;
end
$$;

-- No `truncate`: the row access rules don't hold for it.
grant select, insert, update, delete on all tables in schema public to firm_service;
grant usage, select on all sequences in schema public to firm_service;
grant execute on all functions in schema public to firm_service;
alter default privileges in schema public grant select, insert, update, delete on tables to firm_service;
alter default privileges in schema public grant usage, select on sequences to firm_service;
alter default privileges in schema public grant execute on functions to firm_service;

-- Of a profile the services change what its owner may: who belongs to a firm, and as what, is decided beside these rules.
revoke insert, update, delete on profiles from firm_service;
