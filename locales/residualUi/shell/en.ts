/**
 * Names the development environment in English, as a bare word without punctuation.
 */
export default {
  devEnvironment: 'Development',
}
