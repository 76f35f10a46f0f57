-- Of an area that was withheld from somebody, the row access rules show no row. A phone that only counts them asks here
-- whether there are none, or whether the person may not know.

create function withheld_areas(p_areas text[]) returns setof text
language sql stable set search_path = '' as $$
  select area from unnest(p_areas) area where not private.may_see(area)
$$;
grant execute on function withheld_areas(text[]) to authenticated;
