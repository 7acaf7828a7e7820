/**
 * Japanese name of the classic preset, worded as a standard choice.
 */
export default {
  presetClassic: '定番',
}
