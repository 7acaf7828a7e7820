/**
 * Maps the same product kind keys to short Simplified Chinese labels.
 */
export default {
  stock: '股票',
  index: '指数',
  bond: '债券',
  futures: '期货',
  forex: '外汇',
  spot: '现货',
  perpetual: '永续',
}
