/**
 * What a page sends to the service worker. "tell-entry" is answered on the message's port with the path of the first
 * script of the worker's build. "take-over" ends a worker's waiting. `keep` names files that the page had loaded before
 * the worker served it. A page may talk to a worker of any later build.
 */
export type ServiceWorkerMessage = 'tell-entry' | 'take-over' | { keep: string[] }
