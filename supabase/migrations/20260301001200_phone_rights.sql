-- What a phone reads and writes by itself, with the token of the person who holds it. Anybody can send any request with
-- such a token, so each line says which screen needs it, and a table without a line is closed.
--
-- A screen that reads another table directly, or further columns, brings its own line, in a migration of its own:
--
--   call private.phone_reads('rfis', 'drawings', 'the RFIs of a job');
--
-- The second word is the area of the person's permissions (null where everybody in the firm may see it): whom it was
-- withheld from sees no row. Name the columns wherever the table has one that isn't for everybody's eyes: hashes, tokens,
-- pay, bank accounts, settings. The screen must then name its columns too: `select('*')` is refused.
--
-- `row-access.db.test.ts` fails for a right that has no line.

create table private.phone_rights (
  table_name name not null,
  operation text not null check (operation in ('select', 'update')),
  -- Null for all of them, also those to come.
  columns name[],
  reason text not null
);

create procedure private.phone_reads(table_name regclass, area text, reason text, columns name[] default null)
language plpgsql set search_path = '' set client_min_messages = warning as $$
declare
  named text := (select '(' || string_agg(quote_ident(one), ', ') || ')' from unnest(columns) one);
begin
  execute format('grant select %s on %s to authenticated', named, table_name);
  -- The services ask for themselves what a person may see: they also read what they only work with.
  if area is not null then
    execute format('drop policy if exists area on %s', table_name);
    execute format(
      'create policy area on %s as restrictive for select to authenticated
       using ((select current_user = ''firm_service'' or private.may_see(%L)))',
      table_name, area
    );
  end if;
  insert into private.phone_rights
    select relname, 'select', phone_reads.columns, phone_reads.reason
    from pg_catalog.pg_class where oid = phone_reads.table_name;
end
$$;

create procedure private.phone_changes(table_name regclass, reason text, columns name[])
language plpgsql set search_path = '' as $$
begin
  execute format(
    'grant update (%s) on %s to authenticated',
    (select string_agg(quote_ident(one), ', ') from unnest(columns) one), table_name
  );
  insert into private.phone_rights
    select relname, 'update', phone_changes.columns, phone_changes.reason
    from pg_catalog.pg_class where oid = phone_changes.table_name;
end
$$;

-- Asked before the first screen, and by the row access rules.
grant execute on function my_organisations(), two_step_signin_required() to authenticated;

-- The person and their firm
call private.phone_reads('profiles', null, 'one''s own name and role, the names of colleagues',
  '{id, organisation_id, role, full_name, email, onboarding_state, mobile_verified, deleted_at}');
call private.phone_changes('profiles', 'one''s own name, and the hints that were seen', '{full_name, onboarding_state}');
-- Whether a paper's day is still to come is judged by the firm's clock: its people may be in another zone.
call private.phone_reads('organisations', null, 'the name of the firm and the day there', '{id, name, timezone}');
-- A phone works out what its person may do by the rule of the services.
call private.phone_reads('member_grants', null, 'what one may do oneself', '{user_id, grants}');
call private.phone_reads('teams', null, 'the team of a task', '{id, organisation_id, name}');
call private.phone_reads('user_notifications', null, 'one''s own notices');
call private.phone_changes('user_notifications', 'that a notice was read', '{read_at}');

-- Jobs
call private.phone_reads('projects', 'projects', 'the list of jobs, a job, the job that somebody stands on');
call private.phone_reads('project_closeouts', 'projects', 'the jobs that are being closed out', '{id, project_id, stage}');
call private.phone_reads('project_tasks', 'tasks', 'tasks, and the drafts that wait on them');
call private.phone_reads('programme_tasks', 'programme', 'how a job''s programme stands');
call private.phone_reads('site_diary_entries', 'projects', 'whether today''s diary is written',
  '{id, project_id, entry_date, status}');
call private.phone_reads('documents', 'documents', 'the documents of a job');

-- Only counted on a job's first screen: their own screens ask the services.
call private.phone_reads('work_orders', 'subcontractors', 'how many orders a job has', '{id, project_id}');
call private.phone_reads('variations', 'variations', 'how many variations a job has', '{id, project_id}');
call private.phone_reads('defect_items', 'defects', 'how many defects of a job are open', '{id, project_id, status}');

-- Estimates
call private.phone_reads('estimate_items', 'estimates', 'the estimate of a job');
call private.phone_reads('estimate_sections', 'estimates', 'the estimate of a job');
call private.phone_reads('estimate_revisions', 'estimates', 'the saved states of an estimate',
  '{id, project_id, label, created_at}');

-- Tenders. With a reply token somebody else could answer for the tenderer.
do $$
declare
  but_token name[] := array(
    select attname from pg_attribute
    where attrelid = 'work_order_sends'::regclass and attnum > 0 and not attisdropped and attname <> 'reply_token'
  );
begin
  call private.phone_reads('work_order_sends', 'subcontractors', 'the tenders of a job', but_token);
end
$$;
call private.phone_reads('tender_submissions', 'subcontractors', 'what tenderers offered');
call private.phone_reads('tender_reviews', 'subcontractors', 'what was written about a tender');
call private.phone_reads('tender_group_reports', 'subcontractors', 'whom a round''s report recommends');

-- Leads and contacts. A company's row also has its bank account.
call private.phone_reads('leads', 'crm', 'leads');
call private.phone_reads('crm_pipelines', 'crm', 'the stages of leads');
call private.phone_reads('crm_pipeline_stages', 'crm', 'the stages of leads');
call private.phone_reads('crm_custom_fields', 'crm', 'the firm''s own fields of a lead');
call private.phone_reads('companies', 'contacts', 'the client of a job or a lead, names for dictation',
  '{id, organisation_id, name, updated_at}');
call private.phone_reads('contacts', 'contacts', 'whom to call about a lead, names for dictation',
  '{id, organisation_id, name, phone, email, updated_at}');

-- Joinery
call private.phone_reads('joinery_units', 'joinery', 'a unit in a conversation');
call private.phone_reads('joinery_crates', 'joinery', 'a crate in a conversation');
call private.phone_reads('joinery_crate_units', 'joinery', 'how many units a crate holds', '{id, crate_id}');
