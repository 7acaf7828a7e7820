/**
 * Simplified Chinese labels for how current the data is; 截至 precedes {time}.
 */
export default {
  asOf: '截至 {time}',
  delayed: '延迟',
  fresh: '实时',
}
