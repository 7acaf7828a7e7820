// The page's client, the worker's hubs and the real events route, joined by message channels in one process.
import { expect, onTestFinished, test, vi } from 'vitest'
import { startTestServices } from '#local-services/services.testing.ts'
import { HOUR_MS } from '#packages/core/markets/zones/days.ts'
import type { StreamStatus } from '#packages/core/stream/streamClient.ts'
import { memoryStore } from '#packages/core/stream/stream.testing.ts'
import { adoptCredentials } from '#services/auth/credentials.ts'
import { eventBus } from '#services/events/pageEvents.ts'
import { demandEventsStream, eventsStreamPath, NamespaceEventsHubs } from './NamespaceEventsHubs.ts'
import { OperationsEventsSharedClient } from './OperationsEventsSharedClient.ts'

/**
 * Messages and requests take their time here, so expectations are tried again until they hold.
 */
const eventually = <Value>(read: () => Value) => expect.poll(read)

/**
 * Stands for one browser: a single set of hubs as its shared worker, one store for all tabs, and a
 * record of every events request. The worker's streams and those that a tab opens by itself both
 * go through `send`, so the record covers both.
 */
async function openBrowser() {
  const services = await startTestServices()
  const requests: { query: URLSearchParams; signal: AbortSignal }[] = []
  const send = (path: string, init: RequestInit) => {
    // The signal is kept so that `openTopics` can leave out the requests that have been aborted.
    requests.push({ query: new URLSearchParams(path.split('?')[1]), signal: init.signal! })
    return fetch(services.pageOrigin + path, init)
  }
  const hubs = new NamespaceEventsHubs(send)
  const store = memoryStore()

  function openTab({ id, token }: { id: string; token: string }) {
    // Credentials belong to the whole process, so the tab opened last decides who is signed in for
    // all of them.
    adoptCredentials(id, token)
    const { port1, port2 } = new MessageChannel()
    // An event target is enough of a worker, and lets a test make it fail by dispatching "error".
    const worker = Object.assign(new EventTarget(), { port: port1 })
    hubs.handleWorkerPortConnect(port2)
    const heard: string[] = []
    const statuses: StreamStatus[] = []
    const headers = { Authorization: `Bearer ${token}` }
    const client = new OperationsEventsSharedClient(
      {
        namespace: id,
        store,
        // For a stream that the tab opens without the worker. The worker's streams take their
        // token from the hub instead.
        openStream: (query, signal) => send(eventsStreamPath(query), { headers, signal }).then(demandEventsStream),
        onMessage: ({ type }) => heard.push(type),
        // Refusals go into the same list as event types, so that a test sees their order.
        onAuthFailure: (reason) => heard.push(reason),
        onStatus: (status) => statuses.push(status),
      },
      () => worker,
    )
    onTestFinished(() => client.destroy())
    client.start()
    return { client, worker, heard, statuses }
  }

  const hasCursor = ({ id }: { id: string }) => `kestrune.operations.events.since:${id}` in store.entries
  const openTopics = () => requests.filter(({ signal }) => !signal.aborted).map(({ query }) => query.get('topics'))
  return { services, openTab, hasCursor, openTopics }
}

test('the tabs of an account share one stream with the topics of all, until the last one leaves', async () => {
  const { services, openTab, hasCursor, openTopics } = await openBrowser()
  const ann = await services.register()
  const [first, second] = [openTab(ann), openTab(ann)]
  // Two subscriptions less one leave the topic wanted once. It reaches the query as "history".
  first.client.subscribeTopics(['market:history', 'market:history'])
  first.client.unsubscribeTopics(['market:history'])
  first.client.setTopics(['sim'])
  second.client.subscribeTopics(['news'])
  await eventually(() => [hasCursor(ann), openTopics()]).toEqual([true, ['history,news,sim']])
  services.publish(ann.id, 'trade', {})
  await eventually(() => [first.heard, second.heard]).toEqual([['trade'], ['trade']])

  first.client.destroy()
  // What the first tab alone wanted is gone, and the request that named it has been aborted in
  // favour of a new one.
  await eventually(openTopics).toEqual(['news'])
  second.client.destroy()
  await eventually(openTopics).toEqual([])
})

test('a tab that joins a connected stream learns so, and takes no later connection for its first', async () => {
  const { services, openTab } = await openBrowser()
  const ann = await services.register()
  const first = openTab(ann)
  await eventually(() => first.statuses.at(-1)).toBe('connected')
  const second = openTab(ann)
  // The whole list is compared, so a missing or repeated report would fail the test.
  await eventually(() => second.statuses).toEqual(['connected'])
})

test('when the worker fails, the tab goes on by itself from the same cursor and with the same topics', async () => {
  const warned = vi.spyOn(console, 'warn').mockReturnValue()
  onTestFinished(() => warned.mockRestore())
  const { services, openTab, hasCursor, openTopics } = await openBrowser()
  const ann = await services.register()
  const { client, worker, heard } = openTab(ann)
  // The tab needs a stored position before the failure, or it would have none to go on from.
  await eventually(() => hasCursor(ann)).toBe(true)
  client.subscribeTopics(['news'])
  // Published just before the failure, so the event may arrive by either stream. Hearing it
  // exactly once shows that the change neither loses nor repeats it.
  services.publish(ann.id, 'news:flash', {})
  worker.dispatchEvent(new Event('error'))
  // A single open request also means that the worker has given up its own stream.
  await eventually(() => [heard, openTopics()]).toEqual([['news:flash'], ['news']])
  expect(client.usingShared).toBe(false)
})

test('a stream refused for an expired token starts again with the next, but never with that of another user', async () => {
  const { services, openTab, hasCursor } = await openBrowser()
  const ann = await services.register()
  // The token has expired before the tab first uses it, so the stream is refused at once.
  services.skipTime(HOUR_MS)
  const { client, heard } = openTab(ann)
  await eventually(() => heard).toEqual(['unauthorized'])
  const renewToken = ({ id }: { id: string }, token: string) => {
    adoptCredentials(id, token)
    // All clients in this process share the bus, so Ann's client hears of Bob's renewal as well.
    eventBus.emit('auth:ws-auth-invalidated', { reason: 'cookie-session-refreshed' })
  }

  const bob = await services.register()
  renewToken(bob, bob.token)
  const bobsTab = openTab(bob)
  await eventually(() => hasCursor(bob)).toBe(true)
  services.publish(bob.id, 'for bob', {})
  await eventually(() => bobsTab.heard).toEqual(['for bob'])
  // By now Bob's stream has delivered an event. Had Ann's client started with his token, it would
  // have had time to store a cursor under her name.
  expect(hasCursor(ann)).toBe(false)

  renewToken(ann, (await services.signIn(ann)).token)
  // A position above 0 shows that Ann's stream is open again, so the next event can reach it.
  await eventually(() => client.getDiagnostics().since).toBeGreaterThan(0)
  services.publish(ann.id, 'for ann', {})
  await eventually(() => [heard, bobsTab.heard]).toEqual([['unauthorized', 'for ann'], ['for bob']])
})
