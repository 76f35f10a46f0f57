-- `joinery_crate_units(count)` counts whole rows, so PostgREST refuses it to a role that may read only some columns.
call private.phone_reads('joinery_crate_units', 'joinery', 'how many units a crate holds');
