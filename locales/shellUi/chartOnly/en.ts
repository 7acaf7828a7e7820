export default {
  chartArea: 'Chart',
  account: 'Account',
}
