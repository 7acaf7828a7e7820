/**
 * Traditional Chinese display name of the Dow theory indicator.
 */
export default {
  dowTheoryName: '道氏理論',
}
