/**
 * English action texts; followUpLead ends in a space, ready for further text.
 */
export default {
  alert: 'Alert at {price}',
  followUp: 'Ask further',
  followUpLead: 'About {name}: ',
}
