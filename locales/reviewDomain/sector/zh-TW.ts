/**
 * Traditional Chinese sector tags; limit counts a streak, so 3 reads "3連板".
 */
export default {
  tag: {
    limit: '{count}連板',
    limitUp: '漲停',
    sealStrong: '封單強',
    divergence: '有分歧',
    flowStrong: '資金強',
    outflow: '資金流出',
  },
}
