export default {
  pending: 'Waiting',
  running: {
    scope: 'Reading the stocks…',
    filter: 'Filtering…',
    sort: 'Ranking…',
    prompt: 'Writing…',
    promptFilter: 'Judging the stocks…',
  },
  count: '{n} stocks',
  funnel: '{a} → {b}',
  picked: '{n} kept',
  written: 'Written',
  done: 'Done',
  skipped: 'Skipped',
  failed: 'Failed',
}
