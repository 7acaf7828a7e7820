export default {
  chartArea: 'Chart',
}
