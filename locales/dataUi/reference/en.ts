/**
 * Supplies English names for sector data sources, plus short failure headings and full sentences
 * that say more, such as noPermission beside permissionDenied.
 */
export default {
  sourceIndustry: 'Industry sectors',
  sourceConcept: 'Concept sectors',
  memberSource: 'Sector constituents',
  flowSource: 'Sector money flow',
  busy: 'The service is busy',
  unavailable: 'Data unavailable',
  connectionFailed: 'Connection failed',
  checkNetwork: 'Check your network and try again.',
  permissionDenied: 'No access',
  noPermission: 'Your account has no access to this data.',
}
