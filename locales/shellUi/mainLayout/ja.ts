export default {
  paneFailed: 'この部分を表示できませんでした',
}
