/**
 * Japanese sector tags; limit counts a streak, so 3 reads "3連続ストップ高".
 */
export default {
  tag: {
    limit: '{count}連続ストップ高',
    limitUp: 'ストップ高',
    sealStrong: '買い注文が厚い',
    divergence: '途中で剥がれ',
    flowStrong: '資金流入が強い',
    outflow: '資金流出',
  },
}
