/**
 * Traditional Chinese label for the control that runs the script at hand.
 */
export default {
  runNow: '執行這個腳本',
}
