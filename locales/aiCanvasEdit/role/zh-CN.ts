/**
 * Simplified Chinese block role texts; sorting shortens the list as well as ordering it.
 */
export default {
  scope: {
    label: '股票范围',
    hint: '从哪些股票开始',
  },
  filter: {
    label: '筛选',
    hint: '留下符合条件的股票',
  },
  sort: {
    label: '排序',
    hint: '排好顺序，只留前几名',
  },
  prompt: {
    label: '提问',
    hint: '用你的话说想知道什么',
  },
}
