export default {
  historical: '{date} 종가',
}
