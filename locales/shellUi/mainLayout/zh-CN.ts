export default {
  paneFailed: '此部分未能显示',
}
