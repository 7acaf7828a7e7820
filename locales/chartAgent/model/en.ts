/**
 * English messages for a model switch and missing image support.
 */
export default {
  imageUnsupported: '{name} cannot read images',
  switched: 'Changed to {name}',
}
