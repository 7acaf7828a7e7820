export default {
  volumePane: '出来高',
}
