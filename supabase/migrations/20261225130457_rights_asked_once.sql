-- A phone works out from its person's grants what they may see, as it does with what they may do.
drop function view_only_areas(text[]);
comment on function withheld_areas(text[]) is
  'For phones whose app is older than this comment: they tell by it "none" from "not for you".';
