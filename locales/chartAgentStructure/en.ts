/**
 * English preset question, and date texts for forming and closed bars.
 */
export default {
  presetQuestion: 'Analyze the structure of this chart',
  asOfForming: '{date}, still forming',
  asOfClose: 'Close of {date}',
}
