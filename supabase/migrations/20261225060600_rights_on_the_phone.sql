-- Whether the signed-in person holds a right of their firm, such as 'crm.edit', as the services work it out. An admin holds
-- all. A member holds those of the core areas and of the modules that are on for them, but what was denied. An area of
-- which rights were granted by name gives those alone, and the right to view.

create function private.may(permission text) returns boolean
language sql stable security definer set search_path = '' as $$
  select exists (
    select from public.profiles person
    left join public.member_grants member
      on member.user_id = person.id and member.organisation_id = person.organisation_id
    cross join lateral (
      select split_part(permission, '.', 1) as area, split_part(permission, '.', 2) as action,
        coalesce(member.grants, '{}') as granted
    ) asked
    cross join lateral (
      select array(
        select split_part(given, '.', 1) from unnest(granted) given
        where split_part(given, '.', 1) = any (array[
          'rate-book', 'templates', 'productivity-rates', 'portfolio', 'programme', 'job-costs', 'variations',
          'drawings', 'defects', 'maintenance', 'design', 'joinery', 'documents', 'document-studio', 'workshop',
          'automation', 'scratchpads', 'inspections', 'forms', 'ai-adaptations', 'crm', 'teams', 'crew',
          'subcontractors', 'timesheets', 'tickets', 'locations', 'comms', 'cashflow', 'invoices', 'receipts',
          'suppliers'
        ])
      ) as named
    ) modules
    where person.id = auth.uid() and person.role in ('admin', 'team') and person.deleted_at is null
      and (person.role = 'admin' or (
        not granted && array['-' || area, '-' || permission]
        and (
          area in ('projects', 'tasks', 'estimates', 'contacts')
          or area = any (named)
          or (named = '{}' and area in (
            'rate-book', 'portfolio', 'programme', 'design', 'joinery', 'documents', 'document-studio', 'scratchpads',
            'inspections', 'forms', 'crm', 'tickets'
          ))
        )
        -- Only an admin's, whatever was granted.
        and permission not in ('contacts.bank_details', 'job-costs.approve_payment_runs', 'maintenance.limits')
        and (
          action = 'view'
          or permission = any (granted)
          or (
            not exists (
              select from unnest(array[
                'view', 'edit', 'approve', 'send', 'unlock_won', 'forecast', 'payment_runs', 'approve_on_behalf',
                'override', 'install', 'agents', 'share', 'pay_rates', 'invite', 'award', 'price_override', 'xero_sync'
              ]) named_action
              where area || '.' || named_action = any (granted)
            )
            -- Never by itself.
            and permission <> 'joinery.approve'
            and action not in ('unlock_won', 'approve_on_behalf', 'override', 'price_override')
          )
        )
      ))
  )
$$;

create or replace function private.may_see(area text) returns boolean
language sql stable set search_path = '' as $$
  select private.may(area || '.view')
$$;

-- A phone sends the list that it asks about, and may send any. There are 37 areas and 97 rights: no more names than that
-- are taken out of it.

create or replace function withheld_areas(p_areas text[]) returns setof text
language sql stable set search_path = '' as $$
  select area from (select unnest(p_areas) as area limit 134) asked where not private.may_see(area)
$$;

-- An area comes back when the person may see it and not edit it; a right, such as 'comms.send', when they don't hold it.
create or replace function view_only_areas(p_areas text[]) returns setof text
language sql stable set search_path = '' as $$
  select area from (select unnest(p_areas) as area limit 134) asked
  where case
    when area like '%.%' then not private.may(area)
    else private.may_see(area) and not private.may(area || '.edit')
  end
$$;
