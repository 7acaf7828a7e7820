/**
 * English display name of the Dow theory indicator.
 */
export default {
  dowTheoryName: 'Dow theory',
}
