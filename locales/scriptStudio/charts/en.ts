export default {
  returnDistribution: 'Return distribution',
}
