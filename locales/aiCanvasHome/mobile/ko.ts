/**
 * Korean notice that sends mobile users to a computer instead.
 */
export default {
  title: '컴퓨터에서 여세요',
}
