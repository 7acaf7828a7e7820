import { CLOSE_REQUEST_EVENT, RELOAD_REQUEST_EVENT, type CloseRequest } from '#packages/core/desktop/closeRequest.ts'
import type { PageLink } from '#src/main/shell/PageLink.ts'
import {
  RECEIVER_KEY,
  SEND_BINDING,
  type PageMessage,
  type ShellMessage,
} from '#src/main/shell/browser/linkMessages.ts'
import { readMessage, writeMessage } from '#src/main/shell/browser/messageText.ts'

type Globals = Record<string | symbol, unknown>

interface Waiting {
  resolve: (value: unknown) => void
  reject: (error: Error) => void
}

/**
 * The page's end of the messages between a window's page and the shell. It runs in every document before the page's own
 * scripts, and also looks after what the browser would do by itself: follow links out of the program, open a dropped
 * file, or close the window with unsaved work.
 */
export function linkToShell(args: readonly string[]): PageLink {
  const sendText = takeBinding()
  const send = (...message: PageMessage) => sendText(writeMessage(message))
  const waiting = new Map<number, Waiting>()
  const listeners = new Map<string, Set<(...args: unknown[]) => void>>()
  let lastId = 0

  const receive = (text: string) => {
    const message = readMessage(text) as ShellMessage
    switch (message[0]) {
      case 'reply':
        settle(message[1])?.resolve(message[2])
        break
      case 'failure':
        settle(message[1])?.reject(new Error(message[2]))
        break
      case 'pushes':
        for (const [channel, args] of message[1]) {
          for (const listener of listeners.get(channel) ?? []) reportErrors(() => listener(...args))
        }
        break
      case 'close':
        send('close', askToClose((answer) => send('close', answer)) ? 'taken' : 'free')
        break
      case 'reload':
        if (dispatchEvent(new CustomEvent(RELOAD_REQUEST_EVENT, { cancelable: true }))) location.reload()
        break
    }
  }
  const settle = (id: number) => {
    const request = waiting.get(id)
    waiting.delete(id)
    return request
  }

  Object.defineProperty(globalThis, Symbol.for(RECEIVER_KEY), { value: receive })
  watchWindow(send)
  send('hello')

  return {
    args,
    invoke: (channel, ...values) =>
      new Promise((resolve, reject) => {
        const id = ++lastId
        send('request', id, channel, values)
        waiting.set(id, { resolve, reject })
      }),
    send: (channel, ...values) => send('message', channel, values),
    on: (channel, listener) => {
      // Each registration is one of its own, also when the same function comes twice.
      const own = (...values: unknown[]) => listener(...values)
      const heard = listeners.get(channel) ?? new Set()
      listeners.set(channel, heard.add(own))
      return () => void heard.delete(own)
    },
  }
}

function takeBinding(): (text: string) => void {
  const globals = globalThis as unknown as Globals
  const binding = globals[SEND_BINDING] as (text: string) => void
  delete globals[SEND_BINDING]
  return binding
}

function watchWindow(send: (...message: PageMessage) => void) {
  addEventListener('focus', () => send('focus', true))
  addEventListener('blur', () => send('focus', false))
  addEventListener('resize', () => send('resize'))
  // The browser asks before it closes such a page. The shell answers for the user, and then asks the page itself. A page
  // that loads itself anew closes nothing.
  let isLoadingAnew = false
  addEventListener('beforeunload', (event) => {
    if (!isLoadingAnew) event.preventDefault()
  })

  window.navigation?.addEventListener('navigate', (event) => {
    const { url, sameDocument } = event.destination
    if (event.downloadRequest !== null) return
    if (event.cancelable && !isOwnAddress(url)) {
      event.preventDefault()
      return send('link', url)
    }
    isLoadingAnew = !sameDocument
    // The document has gone by then, unless the page has changed its mind.
    setTimeout(() => (isLoadingAnew = false))
  })

  // A file that no part of the page takes would replace the page.
  for (const type of ['dragover', 'drop'] as const) {
    addEventListener(type, (event) => {
      if (event.defaultPrevented || !event.dataTransfer?.types.includes('Files')) return
      event.preventDefault()
      event.dataTransfer.dropEffect = 'none'
    })
  }
}

function isOwnAddress(url: string): boolean {
  return URL.canParse(url) && new URL(url).origin === location.origin
}

function askToClose(tell: (answer: 'asking' | 'refused') => void): boolean {
  const detail: CloseRequest = { show: () => tell('asking'), refuse: () => tell('refused') }
  return !dispatchEvent(new CustomEvent(CLOSE_REQUEST_EVENT, { cancelable: true, detail }))
}

/** One failing listener must not keep the others from hearing. */
function reportErrors(call: () => void) {
  try {
    call()
  } catch (error) {
    reportError(error)
  }
}
