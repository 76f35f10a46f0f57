-- Days of a firm are counted by its zone, so it must be one that both the database and the phone know: "Australia/Brisbane".
-- The pattern keeps out what Postgres alone would take, such as "Brisbane-10".
alter table organisations add constraint timezone_is_known check (
  timezone is null
  or timezone ~ '^(UTC|[A-Z][A-Za-z]+(/[A-Z][A-Za-z_-]+)+)$' and timestamptz 'epoch' at time zone timezone is not null
);
