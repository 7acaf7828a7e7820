export default {
  volumePane: 'Volume',
}
