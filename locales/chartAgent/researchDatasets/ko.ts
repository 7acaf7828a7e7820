export default {
  toolDiscover: '연구 데이터 찾기',
  toolRead: '연구 데이터 읽기',
}
