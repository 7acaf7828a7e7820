/**
 * English waiting text for the Agent, ending in a single ellipsis character.
 */
export default {
  moduleLoading: 'Loading the Agent…',
}
