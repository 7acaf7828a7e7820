export default {
  enterWatchItems: 'Go to the watched stocks',
}
