-- What several people do to an order at once holds together here, whatever program they do it with.

-- Books what arrived: the receipt, its quantities on the order's lines and, once all is in, the day on the order. All of
-- it is there or nothing. `complete` is worked out from the lines when it isn't given.
--
-- Refusals, by SQLSTATE: 55000 the order or its lines have changed since the caller looked, 23505 a receipt with this
-- client key is booked already.
create function record_delivery(p_delivery jsonb) returns jsonb language plpgsql set search_path = '' as $$
declare
  delivery public.work_order_deliveries := jsonb_populate_record(null::public.work_order_deliveries, p_delivery);
  booked integer;
begin
  -- Receipts of one order wait for each other, so the last of them sees that all is in.
  perform id from public.work_orders
  where id = delivery.work_order_id and organisation_id = delivery.organisation_id
    and status not in ('draft', 'cancelled')
  for no key update;
  if not found then
    raise 'the order takes no receipt' using errcode = '55000';
  end if;

  update public.work_order_lines line
  set received_qty = round(coalesce(line.received_qty, 0) + arrived.qty_received, 3)
  from jsonb_to_recordset(delivery.lines) arrived (work_order_line_id uuid, qty_received numeric)
  where line.id = arrived.work_order_line_id and line.work_order_id = delivery.work_order_id;
  get diagnostics booked = row_count;
  if booked < jsonb_array_length(delivery.lines) then
    raise 'a line is not on the order any more' using errcode = '55000';
  end if;

  delivery.complete := coalesce(delivery.complete, not exists (
    select from public.work_order_lines
    where work_order_id = delivery.work_order_id and coalesce(received_qty, 0) + 0.000001 < coalesce(qty, 0)
  ));
  if delivery.complete then
    -- A further receipt leaves the day on which the order was in full.
    update public.work_orders set delivered_date = delivery.received_on
    where id = delivery.work_order_id and delivered_date is null;
  end if;

  insert into public.work_order_deliveries (
    organisation_id, project_id, work_order_id, received_on, received_by, received_by_name, docket_ref, notes, lines,
    complete, document_id, client_key
  ) values (
    delivery.organisation_id, delivery.project_id, delivery.work_order_id, delivery.received_on, delivery.received_by,
    delivery.received_by_name, delivery.docket_ref, delivery.notes, delivery.lines, delivery.complete,
    delivery.document_id, delivery.client_key
  ) returning * into delivery;
  return to_jsonb(delivery);
end
$$;

-- Two orders or awards may put one company on a job's team at once. Each then looks which row came first: that one stays,
-- and whoever wrote the later one deletes it. The start of a transaction doesn't tell that: a row could turn up after the
-- other order had looked, and still be the earlier one. So they are written one after the other, each with the time then.
create function private.join_team_in_turn() returns trigger language plpgsql set search_path = '' as $$
begin
  -- Until the row is there for all to see.
  perform pg_advisory_xact_lock(hashtextextended('subcontractor_engagements ' || new.project_id, 0));
  new.created_at := clock_timestamp();
  return new;
end
$$;
create trigger join_team_in_turn before insert on subcontractor_engagements
  for each row when (new.created_at = now()) execute function private.join_team_in_turn();

-- For a signed-in person the services write costs through a client of its own, `moneyDb` of their context, whose token has
-- the claim "money". So nothing that changes other rows books or deletes a cost by the way.
create function private.demand_money_client() returns trigger language plpgsql set search_path = '' as $$
begin
  if current_user = 'firm_service' and (auth.jwt() -> 'money') is distinct from 'true' then
    raise 'costs are written through the client for money' using errcode = '42501';
  end if;
  return null;
end
$$;
create trigger demand_money_client before insert or update or delete on cost_entries
  for each statement execute function private.demand_money_client();
