export default {
  tabbarAria: '主导航',
}
