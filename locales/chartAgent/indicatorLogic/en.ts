/**
 * English reasons why an indicator or script action could not be done. noParam names the unknown
 * parameter through {key}, whereas paramOutOfRange uses {param}, so the two templates need
 * different arguments.
 */
export default {
  noParam: '{name} has no parameter {key}',
  paramOutOfRange: '{param} of {name} does not accept this value',
  unknownIndicator: 'There is no such indicator',
  notOpen: 'The indicator is not on the chart',
  openTwice: 'The indicator is on the chart more than once',
  closeFailed: 'The indicator could not be removed',
  noParams: 'There is nothing to change',
  scriptNotFound: 'The script no longer exists',
  scriptNotOpen: 'The script is not on the chart',
  scriptOpenFailed: 'The script could not be added',
  scriptParams: 'Scripts are changed in the script studio',
}
