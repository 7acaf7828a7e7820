export default {
  historical: '{date} 收盤',
}
