/**
 * English text for choosing between two canvas versions; "there" is the other copy, "here" this
 * one.
 */
export default {
  title: 'This canvas was changed elsewhere',
  name: 'The name differs: {name}',
  changed: 'Differs: {name}',
  added: 'Only there: {name}',
  removed: 'Only here: {name}',
  useTheirs: 'Take the other version',
  useMine: 'Keep this version',
}
