/**
 * Company profile wording, from load states to field labels. The connectH, connectS and connectN
 * entries are values for the connect label.
 */
export default {
  notApplicable: 'This instrument has no company profile',
  loading: 'Loading the company profile',
  loadFailed: 'The company profile could not be loaded',
  empty: 'No company profile',
  fullname: 'Full name',
  area: 'Region',
  board: 'Board',
  listDate: 'Listed',
  connect: 'Stock Connect',
  connectH: 'Shanghai',
  connectS: 'Shenzhen',
  connectN: 'Not included',
}
