/**
 * Traditional Chinese name of the classic preset, without placeholders.
 */
export default {
  presetClassic: '經典',
}
