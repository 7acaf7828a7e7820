/**
 * Maps the same product kind keys to short Japanese labels.
 */
export default {
  stock: '株式',
  index: '指数',
  bond: '債券',
  futures: '先物',
  forex: '為替',
  spot: '現物',
  perpetual: '無期限',
}
