/**
 * English texts for the thinking choice; the fixed keys cover models that leave no choice.
 */
export default {
  label: 'Think',
  onTitle: 'Thinks before it answers, which takes longer',
  offTitle: 'Answers at once',
  fixedOn: 'Always thinks before it answers',
  fixedOff: 'Always answers at once',
  fixedUnknown: 'The model decides whether it thinks first',
  saveFailed: 'The choice was not saved',
}
