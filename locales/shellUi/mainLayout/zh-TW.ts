export default {
  paneFailed: '此部分未能顯示',
}
