export default {
  historical: '{date} 收盘',
}
