export default {
  unbound: '未设置',
  issueReserved: '该按键已保留用于{reservation}',
  issueConflict: '已被「{label}」占用',
}
