/**
 * English name of the classic preset, a plain text without placeholders.
 */
export default {
  presetClassic: 'Classic',
}
