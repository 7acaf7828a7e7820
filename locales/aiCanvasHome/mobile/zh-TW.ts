/**
 * Traditional Chinese notice that sends mobile users to a computer instead.
 */
export default {
  title: '請在電腦上開啟',
}
