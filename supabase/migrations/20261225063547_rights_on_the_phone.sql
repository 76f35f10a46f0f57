-- A phone works out what its person may do from what they were granted, by the rule of the services. Nobody reads what was
-- granted to colleagues.
call private.phone_reads('member_grants', null, 'what one may do oneself', '{user_id, grants}');
create policy own on member_grants as restrictive for select to authenticated
  using ((select current_user = 'firm_service') or user_id = (select auth.uid()));

-- A phone sends the list of areas that it asks about, and may send any. There are 37: no more of it are looked at.

create or replace function withheld_areas(p_areas text[]) returns setof text
language sql stable set search_path = '' as $$
  select area from unnest(p_areas[:37]) area where not private.may_see(area)
$$;

create or replace function view_only_areas(p_areas text[]) returns setof text
language sql stable security definer set search_path = '' as $$
  select area from unnest(p_areas[:37]) area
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
