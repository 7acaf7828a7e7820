/**
 * English sector tags; limit counts a streak, so 3 reads "3 limit-ups in a row".
 */
export default {
  tag: {
    limit: '{count} limit-ups in a row',
    limitUp: 'Limit up',
    sealStrong: 'Strongly sealed',
    divergence: 'Opened in between',
    flowStrong: 'Strong inflow',
    outflow: 'Outflow',
  },
}
