export default {
  tabbarAria: '主導覽',
}
