/**
 * English names for decisions on a holding; unknown reads as not decided yet.
 */
export default {
  hold: 'Hold',
  add: 'Add',
  reduce: 'Reduce',
  exit: 'Exit',
  watch: 'Watch',
  unknown: 'Undecided',
}
