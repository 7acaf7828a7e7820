export default {
  imageUnsupported: '{name} cannot read images',
}
