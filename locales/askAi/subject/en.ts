export default {
  alert: '{symbol}: the alert "{alert}" ({condition}) was hit at {time}, reading {reading}',
  news: 'The news of {time}',
  newsOf: 'The news of {time} about {symbol}',
}
