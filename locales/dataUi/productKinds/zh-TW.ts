/**
 * Maps the same product kind keys to short Traditional Chinese labels.
 */
export default {
  stock: '股票',
  index: '指數',
  bond: '債券',
  futures: '期貨',
  forex: '外匯',
  spot: '現貨',
  perpetual: '永續',
}
