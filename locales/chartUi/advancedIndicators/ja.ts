/**
 * Japanese display name of the Dow theory indicator, in katakana and kanji.
 */
export default {
  dowTheoryName: 'ダウ理論',
}
