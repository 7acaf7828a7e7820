export default {
  invalidSpec: '无法读取选股条件',
}
