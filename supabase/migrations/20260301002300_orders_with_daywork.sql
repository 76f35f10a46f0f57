-- An order can be deleted whose company had daywork approved on it: the docket goes with it, and its hours can go on another.
alter table daywork_dockets drop constraint daywork_dockets_work_order_id_fkey,
  add foreign key (work_order_id) references work_orders on delete cascade;
alter table shifts drop constraint shifts_daywork_docket_id_fkey,
  add foreign key (daywork_docket_id) references daywork_dockets on delete set null;
