/**
 * Simplified Chinese label for the control that runs the script at hand.
 */
export default {
  runNow: '运行这个脚本',
}
