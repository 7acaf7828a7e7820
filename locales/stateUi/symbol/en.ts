/**
 * English reasons why an instrument cannot be shown; both need {name}.
 */
export default {
  inactive: '{name} is no longer listed and cannot be opened',
  notFound: 'No market data found for {name}',
}
