export default {
  title: '上榜设置',
}
