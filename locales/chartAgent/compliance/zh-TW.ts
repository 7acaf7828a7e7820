/**
 * Traditional Chinese labels for how current the data is; `fresh` is 即時, not 实时.
 */
export default {
  asOf: '截至 {time}',
  delayed: '延遲',
  fresh: '即時',
}
