import { expect, test } from 'vitest'

/** Two files of page tests call this and clean up nothing. Whichever comes second fails if it sees what the other has left. */
export function leaveAllOnPage(visitor: string): void {
  test('nothing of another page test is here', async () => {
    const found = { setting: localStorage.getItem('leftBehind'), hasDatabase: await openDatabase('leftBehind') }
    localStorage.setItem('leftBehind', visitor)
    expect(found).toEqual({ setting: null, hasDatabase: false })
  })
}

/** Tells whether it was there before. */
function openDatabase(name: string): Promise<boolean> {
  return new Promise((resolve, reject) => {
    const request = indexedDB.open(name)
    let wasThere = true
    request.onupgradeneeded = () => (wasThere = false)
    request.onsuccess = () => resolve(wasThere)
    request.onerror = () => reject(request.error)
  })
}
