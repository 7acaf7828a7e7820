export default {
  title: '컴퓨터에서 열어 주세요',
}
