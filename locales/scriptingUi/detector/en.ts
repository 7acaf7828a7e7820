/**
 * English notice that scripts can be written in Pine alone.
 */
export default {
  pineOnly: 'Pine is the only script language.',
}
