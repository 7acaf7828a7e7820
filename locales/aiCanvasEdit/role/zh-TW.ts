/**
 * Traditional Chinese block role texts; sorting shortens the list as well as ordering it.
 */
export default {
  scope: {
    label: '股票範圍',
    hint: '從哪些股票開始',
  },
  filter: {
    label: '篩選',
    hint: '留下符合條件的股票',
  },
  sort: {
    label: '排序',
    hint: '排好順序，只留前幾名',
  },
  prompt: {
    label: '提問',
    hint: '用你的話說想知道什麼',
  },
}
