/**
 * English label for the control that runs the script at hand.
 */
export default {
  runNow: 'Run this script',
}
