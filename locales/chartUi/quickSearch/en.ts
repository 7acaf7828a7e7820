export default {
  label: 'Matching instruments',
  searching: 'Searching…',
  noMatch: 'No instrument matches',
}
