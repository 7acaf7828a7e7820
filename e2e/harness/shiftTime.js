// Loaded ahead of the services in a journey's own process. It moves their time by an offset that the journey sends.
const realNow = Date.now
let offsetMs = Number(process.env['JOURNEY_TIME_OFFSET_MS'])

Date.now = () => realNow() + offsetMs
process.on('message', (message) => {
  offsetMs = Number(message)
  process.send?.('shifted')
})
// The services must not outlive a test run that was killed.
process.on('disconnect', () => process.exit())
