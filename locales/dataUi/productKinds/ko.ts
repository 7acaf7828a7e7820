/**
 * Maps the same product kind keys to short Korean labels.
 */
export default {
  stock: '주식',
  index: '지수',
  bond: '채권',
  futures: '선물',
  forex: '외환',
  spot: '현물',
  perpetual: '무기한',
}
