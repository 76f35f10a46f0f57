-- The areas that the signed-in person may see and not change, as the services work it out: without the right
-- `<area>.edit`, a form that they fill in would be refused, so the phone doesn't offer it. An area's permission keys stand
-- in place of its defaults, which have the right to edit.

create function view_only_areas(p_areas text[]) returns setof text
language sql stable security definer set search_path = '' as $$
  select area from unnest(p_areas) area
  cross join public.profiles person
  join public.member_grants member
    on member.user_id = person.id and member.organisation_id = person.organisation_id
  where person.id = auth.uid() and person.role = 'team' and private.may_see(area) and (
    '-' || area || '.edit' = any (member.grants)
    or (
      area || '.edit' <> all (member.grants)
      and member.grants && array[area || '.view', area || '.approve', area || '.send']
    )
  )
$$;
grant execute on function view_only_areas(text[]) to authenticated;
