/**
 * English label for the control that starts a structure analysis.
 */
export default {
  run: 'Analyze the structure',
}
