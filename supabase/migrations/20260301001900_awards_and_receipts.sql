-- What several people do to an order at once holds together here, whatever program they do it with.

-- A package is awarded once: who gives it to a second tenderer is refused, also in the same moment. Packages are told
-- apart by the text of their section; those without one are the same package.
create unique index one_award_a_package on work_order_sends (project_id, section) nulls not distinct
  where send_type = 'tender' and status = 'accepted';

-- A client variation is carried down to an order by one variation that stands. Refused ones still say what they were for.
alter table work_order_variations drop constraint work_order_variations_work_order_id_client_variation_id_key;
create unique index one_variation_carries_down on work_order_variations (work_order_id, client_variation_id)
  where status in ('proposed', 'approved');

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
