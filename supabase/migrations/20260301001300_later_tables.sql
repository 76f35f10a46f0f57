-- Hosted projects open each new table to people who have not signed in. Those of later migrations stay closed to them.
alter default privileges in schema public revoke all on tables from anon;
