/**
 * English run states per block; a filtering question gets its own running text, and a funnel reads
 * like "50 → 12". count_one handles the singular.
 */
export default {
  pending: 'Waiting',
  running: {
    scope: 'Reading the stocks…',
    filter: 'Filtering…',
    sort: 'Ranking…',
    prompt: 'Writing…',
    promptFilter: 'Judging the stocks…',
  },
  count: '{count} stocks',
  count_one: '{count} stock',
  funnel: '{a} → {b}',
  picked: '{n} kept',
  written: 'Written',
  done: 'Done',
  skipped: 'Skipped',
  failed: 'Failed',
}
