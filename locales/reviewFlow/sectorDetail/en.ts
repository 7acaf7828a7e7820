export default {
  seat: {
    hotMoney: 'Hot money',
    institution: 'Institution',
    northTop: 'Northbound top 10',
  },
}
