-- A firm of five years has 30,000 tasks and 150,000 costs, of which a few wait for somebody. These are what Tasks, Leads
-- and the decisions that wait for a yes ask for.
create index on project_tasks (organisation_id) where status <> 'done' and status <> 'dismissed';
create index on leads (organisation_id, stage);
create index on cost_entries (organisation_id) where approved is false;
create index on shifts (organisation_id) where approved_at is null;
