/**
 * English texts for choosing a replay start, by bar or by date.
 */
export default {
  clickToReplay: 'Choose the bar to start from',
  orDate: 'or a date',
  dateAria: 'Replay date',
  dateGo: 'Go',
  cancelEsc: 'Cancel (Esc)',
}
