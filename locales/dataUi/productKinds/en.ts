/**
 * Maps each product kind key to its short English label.
 */
export default {
  stock: 'Stock',
  index: 'Index',
  bond: 'Bond',
  futures: 'Futures',
  forex: 'Forex',
  spot: 'Spot',
  perpetual: 'Perpetual',
}
