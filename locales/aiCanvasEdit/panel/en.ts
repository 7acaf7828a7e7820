/**
 * English side panel text: why editing is locked, where stocks come from, and a warning that a
 * trailing filter yields just a list.
 */
export default {
  locked: 'The canvas is running. You can change it when it has finished.',
  hint: 'Choose a block to change it',
  title: '{name} · {hint}',
  source: 'Where the stocks come from',
  filterLast: 'No block after this one answers, so the result is only a list.',
  composed: 'Your questions are answered together on one page.',
}
