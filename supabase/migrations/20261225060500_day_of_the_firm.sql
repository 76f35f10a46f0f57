-- Whether a paper's day is still to come is judged by the firm's clock: its people may be in another zone.
call private.phone_reads('organisations', null, 'the day at the firm', '{timezone}');
