-- Replaces the draft of a scope by the trades, with their items, and the sections of `p_draft`: all of it or nothing. Two
-- at once wait for each other, so that the draft is the one or the other, never a mixture.
create function restore_scope_draft(p_org uuid, p_scope uuid, p_draft jsonb) returns void
language plpgsql set search_path = '' as $$
declare
  scope public.project_scopes;
  step text := 'find scope';
begin
  select * into strict scope from public.project_scopes where id = p_scope and organisation_id = p_org for no key update;

  -- The items go with their trades.
  step := 'clear trades';
  delete from public.project_scope_trades where scope_id = scope.id and organisation_id = p_org;
  step := 'clear sections';
  delete from public.project_scope_sections where scope_id = scope.id and organisation_id = p_org;

  step := 'restore trade';
  insert into public.project_scope_trades (
    id, organisation_id, project_id, scope_id, section_key, section_name, estimate_section_id, trade_code, sort_order,
    status, summary, narrative, standards, deliverables, hold_points, interfaces, supply_split, evidence, fingerprint
  )
  select
    id, p_org, scope.project_id, scope.id, section_key, section_name, estimate_section_id, trade_code, sort_order,
    status, summary, narrative, standards, deliverables, hold_points, interfaces, supply_split, evidence, fingerprint
  from jsonb_populate_recordset(null::public.project_scope_trades, p_draft -> 'trades');

  step := 'restore items';
  insert into public.project_scope_items (
    organisation_id, project_id, trade_id, kind, text, estimate_item_ids, plan_refs, page_refs, rationale, decision,
    decision_note, source, edited, origin_text, sort_order
  )
  select
    p_org, scope.project_id, trade_id, kind, text, estimate_item_ids, plan_refs, page_refs, rationale, decision,
    decision_note, source, edited, origin_text, sort_order
  from jsonb_populate_recordset(null::public.project_scope_items, p_draft -> 'items');

  step := 'restore section';
  insert into public.project_scope_sections (
    organisation_id, project_id, scope_id, key, heading, body, bullets, rows, source, edited
  )
  select p_org, scope.project_id, scope.id, key, heading, body, bullets, rows, source, edited
  from jsonb_populate_recordset(null::public.project_scope_sections, p_draft -> 'sections');
exception when others then
  raise '%: %', step, sqlerrm using errcode = sqlstate;
end
$$;
