/**
 * Simplified Chinese notice that sends mobile users to a computer instead.
 */
export default {
  title: '请在电脑上打开',
}
