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
}
