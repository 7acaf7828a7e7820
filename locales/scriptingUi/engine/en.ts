/**
 * English text for a script engine that has yet to load.
 */
export default {
  notLoaded: 'The script engine has not loaded yet.',
}
