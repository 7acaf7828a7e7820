/**
 * English chart grid texts; instrumentAria adds the action to the name for screen readers.
 */
export default {
  multiLayoutAria: 'Charts',
  cellLabel: 'Chart {index}',
  emptyTitle: 'No instrument yet',
  chooseInstrument: 'Choose instrument',
  instrumentAria: '{name}, change instrument',
}
