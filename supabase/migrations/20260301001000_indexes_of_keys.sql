-- Every row can be found from those that it belongs to: each foreign key has an index, unless another one begins with
-- it. Who did something is not looked up. A table of a later migration brings its own indexes.
do $$
declare
  key record;
begin
  for key in
    select conrelid::regclass as table_name, attname as column_name
    from pg_catalog.pg_constraint
    join pg_catalog.pg_attribute on attrelid = conrelid and attnum = conkey[1]
    where connamespace = 'public'::regnamespace and contype = 'f' and confrelid <> 'public.profiles'::regclass
      and not exists (
        select from pg_catalog.pg_index where indrelid = conrelid and indkey[0] = conkey[1] and indpred is null
      )
  loop
    execute format('create index on %s (%I)', key.table_name, key.column_name);
  end loop;
end
$$;
