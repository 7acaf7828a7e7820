/**
 * The page's code asks the ports of `npm start` unless a test says otherwise. A test must pass whether or not a product
 * runs beside it, so these ports answer as if nobody listened.
 */
const PRODUCT_PORTS = ['8020', '8030']

const send = globalThis.fetch

globalThis.fetch = async (input, init) => {
  const address = input instanceof Request ? input.url : input
  if (PRODUCT_PORTS.includes(new URL(address, globalThis.location?.href).port)) throw new TypeError('fetch failed')
  return send(input, init)
}
