/**
 * Korean display name of the Dow theory indicator, transliterating "Dow".
 */
export default {
  dowTheoryName: '다우 이론',
}
