export default {
  seat: {
    hotMoney: 'Hot money {name}',
    institution: 'Institution',
    northTop: 'Northbound top 10',
  },
}
