/**
 * English figure labels that set a usual length against a longer one.
 */
export default {
  usual: 'Usual length',
  twice: 'More than twice',
}
