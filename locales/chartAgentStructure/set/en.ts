/**
 * English texts for choosing timeframes and reporting how far they agree. split sets longer
 * timeframes against shorter ones, and count words a tally such as "2 Up". join includes its
 * trailing space. The limit of five is fixed text in pickCaption.
 */
export default {
  basis: 'Based on {interval}',
  asOfBar: '{date} {time}',
  primary: 'primary',
  forming: 'still forming',
  rowAsOf: 'to {time}',
  join: ', ',
  resonance: {
    single: 'Only {interval} was read',
    all: '{intervals} agree: {shared}',
    split: '{longer}: {longerDirection}, {shorter}: {shorterDirection}',
    mixed: 'The timeframes disagree: {counts}',
    count: '{count} {direction}',
  },
  menu: {
    pick: 'Choose timeframes first',
    pickCaption: 'Up to five at once',
  },
  picker: {
    title: 'Timeframes to analyze',
    aria: 'Timeframes',
    unavailable: 'Not available here: {interval}',
    atLeastOne: 'Keep at least one',
    status: '{count} chosen, levels from: {primary}',
    primaryTitle: 'Levels from',
    start: 'Analyze',
  },
  entry: { pickAria: 'Choose the timeframes, now {summary}' },
}
