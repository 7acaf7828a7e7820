export default {
  label: 'Think',
  onTitle: 'Thinks before it answers, which takes longer',
  offTitle: 'Answers at once',
  saveFailed: 'The choice was not saved',
}
