/*
 * Hands the port of each connecting page to one hub collection that lives as long as the worker.
 */
import { NamespaceEventsHubs } from './NamespaceEventsHubs.ts'

declare const self: SharedWorkerGlobalScope

const hubs = new NamespaceEventsHubs((path, init) => fetch(path, init))

self.addEventListener('connect', ({ ports: [port] }) => port && hubs.handleWorkerPortConnect(port))
