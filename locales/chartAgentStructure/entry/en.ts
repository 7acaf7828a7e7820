export default {
  caption: 'Direction, strength and levels on several timeframes',
}
