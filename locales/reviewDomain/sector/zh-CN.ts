/**
 * Simplified Chinese sector tags; limit counts a streak, so 3 reads "3连板".
 */
export default {
  tag: {
    limit: '{count}连板',
    limitUp: '涨停',
    sealStrong: '封单强',
    divergence: '有分歧',
    flowStrong: '资金强',
    outflow: '资金流出',
  },
}
