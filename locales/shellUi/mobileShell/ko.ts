export default {
  tabbarAria: '기본 탐색',
}
