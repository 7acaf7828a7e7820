/*
 * Puts an icon and its menu into the desktop's tray by exporting two objects on the session bus,
 * which the desktop then reads and calls. The constructor fills both objects and then starts the
 * registration in the background. Later changes are stored first and signalled second, since the
 * desktop reads the new values only after the signal. Clicks come back as method calls: those on
 * the icon become a `click` event, those in the menu go to the entry's own `click`.
 */
import { EventEmitter } from 'node:events'
import dbus from 'dbus-next'
import type { Icon, MenuItem, Tray } from '#src/main/shell/Shell.ts'
import type { SessionBus } from './SessionBus.ts'

const WATCHER = {
  destination: 'org.kde.StatusNotifierWatcher',
  path: '/StatusNotifierWatcher',
  interface: 'org.kde.StatusNotifierWatcher',
}
const PROPERTIES = 'org.freedesktop.DBus.Properties'
/**
 * Panels that get only a bus name look for the item here, so the path is fixed by the protocol.
 * The menu's path is free, as `Menu` names it.
 */
const ITEM_PATH = '/StatusNotifierItem'
const MENU_PATH = '/MenuBar'
const ROOT = 0

type Properties = Record<string, dbus.Variant>
type Layout = [id: number, properties: Properties, children: dbus.Variant[]]

/**
 * Gives each tray of this process its own bus name: the first one in process 4321 ends in
 * `-4321-1`.
 */
let lastTray = 0

/** Whether the desktop shows icons of programs. */
export async function hasStatusTray(bus: SessionBus): Promise<boolean> {
  try {
    const properties = { ...WATCHER, interface: PROPERTIES }
    // A watcher can run without a panel that draws icons, so its presence alone isn't enough.
    // Without a watcher the call fails, which counts as no tray.
    const [shows] = await bus.call(properties, 'Get', 'ss', WATCHER.interface, 'IsStatusNotifierHostRegistered')
    return (shows as dbus.Variant).value === true
  } catch {
    return false
  }
}

/** An icon in the tray of a Linux desktop, with a menu that the desktop draws. */
export class StatusTray extends EventEmitter<{ click: [] }> implements Tray {
  private readonly name = `org.kde.StatusNotifierItem-${process.pid}-${++lastTray}`
  private readonly item: StatusItem
  private readonly menu = new TrayMenu()

  constructor(
    private readonly bus: SessionBus,
    title: string,
    icon: Icon,
    items: MenuItem[],
  ) {
    super()
    this.item = new StatusItem(title, () => this.emit('click'))
    this.item.icon = icon
    this.menu.items = items
    // `follow` is an arrow function in a field, so it keeps its `this`, and `destroy` can take off
    // the very same function.
    bus.on('signal', this.follow)
    void this.register().catch(() => {})
  }

  setIcon(icon: Icon): void {
    this.item.icon = icon
    this.item.NewIcon()
  }

  setToolTip(text: string): void {
    this.item.toolTip = text
    this.item.NewToolTip()
  }

  setItems(items: MenuItem[]): void {
    this.menu.items = items
    this.menu.change()
  }

  destroy(): void {
    // Otherwise a panel that starts later would be told of an icon that is gone.
    this.bus.off('signal', this.follow)
    const { connection } = this.bus
    connection.unexport(ITEM_PATH, this.item)
    connection.unexport(MENU_PATH, this.menu)
    // The desktop drops the icon when its name goes.
    void connection.releaseName(this.name).catch(() => {})
  }

  private async register(): Promise<void> {
    const { connection } = this.bus
    connection.export(ITEM_PATH, this.item)
    connection.export(MENU_PATH, this.menu)
    await connection.requestName(this.name, 0)
    // Comes before the announcement, so that a watcher that starts anew between the two is still
    // noticed.
    await this.bus.follow('org.freedesktop.DBus', WATCHER.destination)
    await this.announce()
  }

  private announce(): Promise<unknown> {
    return this.bus.call(WATCHER, 'RegisterStatusNotifierItem', 's', this.name)
  }

  /** A panel that has started anew knows no icons. */
  private readonly follow = (member: string, [name, , owner]: unknown[]) => {
    // The values are the name, its old owner and its new one. The new one is empty when the
    // watcher merely goes, and then nobody is there to tell.
    if (member === 'NameOwnerChanged' && name === WATCHER.destination && owner) void this.announce().catch(() => {})
  }
}

/** The icon as the desktop reads it. The names are those of its protocol. */
class StatusItem extends dbus.interface.Interface {
  icon: Icon = []
  toolTip = ''

  readonly Category = 'ApplicationStatus'
  readonly Id = 'kestrune'
  readonly Status = 'Active'
  readonly IconName = ''
  readonly ItemIsMenu = false
  readonly Menu = MENU_PATH

  constructor(
    readonly Title: string,
    private readonly click: () => void,
  ) {
    super('org.kde.StatusNotifierItem')
  }

  get IconPixmap() {
    return this.icon.map(({ width, height, pixels }) => [width, height, toNetworkOrder(pixels)])
  }

  get ToolTip() {
    // Icon name, icon bitmaps, title and text, in the order of the signature. The tooltip goes in
    // as the title.
    return ['', [], this.toolTip, '']
  }

  Activate() {
    this.click()
  }

  SecondaryActivate() {
    this.click()
  }

  /**
   * The bodies are empty because `configureMembers` turns both into signals: calling one sends it
   * over the bus.
   */
  NewIcon() {}
  NewToolTip() {}
}

StatusItem.configureMembers({
  properties: {
    Category: { signature: 's', access: 'read' },
    Id: { signature: 's', access: 'read' },
    Title: { signature: 's', access: 'read' },
    Status: { signature: 's', access: 'read' },
    IconName: { signature: 's', access: 'read' },
    IconPixmap: { signature: 'a(iiay)', access: 'read' },
    ToolTip: { signature: '(sa(iiay)ss)', access: 'read' },
    ItemIsMenu: { signature: 'b', access: 'read' },
    Menu: { signature: 'o', access: 'read' },
  },
  methods: { Activate: { inSignature: 'ii' }, SecondaryActivate: { inSignature: 'ii' } },
  signals: { NewIcon: { signature: '' }, NewToolTip: { signature: '' } },
})

/** The icon's menu. An entry's number is its place, from 1 on. */
class TrayMenu extends dbus.interface.Interface {
  items: MenuItem[] = []
  private revision = 1

  readonly Version = 3
  readonly Status = 'normal'
  readonly TextDirection = 'ltr'
  readonly IconThemePath: string[] = []

  constructor() {
    super('com.canonical.dbusmenu')
  }

  change(): void {
    this.revision++
    this.LayoutUpdated()
  }

  /**
   * The menu has one level, so only the root gets children. The depth and the property names that
   * the desktop also sends are ignored.
   */
  GetLayout(parent: number): [number, Layout] {
    const entries = this.items.map((_, index) => this.describe(index + 1))
    const children = entries.map(([id, properties]) => new dbus.Variant('(ia{sv}av)', [id, properties, []]))
    const [id, properties] = this.describe(parent)
    return [this.revision, [id, properties, parent === ROOT ? children : []]]
  }

  /**
   * With three entries, [2, 7] yields entry 2 alone. An empty list, or one such as [7] without a
   * known number, yields all three.
   */
  GetGroupProperties(ids: number[]): [number, Properties][] {
    const known = ids.filter((id) => id <= this.items.length)
    return (known.length > 0 ? known : this.items.map((_, index) => index + 1)).map((id) => this.describe(id))
  }

  Event(id: number, type: string): void {
    const item = this.items[id - 1]
    if (type !== 'clicked' || !item) return
    if (item.type === 'action') item.click()
    if (item.type !== 'checkbox') return
    const isChecked = !item.isChecked
    // Works on copies, so the caller's array and entry stay as they were. The new state is stored
    // and signalled before `click` runs, so a handler that calls `setItems` has the last word.
    this.items = this.items.with(id - 1, { ...item, isChecked })
    this.change()
    item.click(isChecked)
  }

  /** Whether the entry has changed since the desktop last asked. It hears of changes at once. */
  AboutToShow(): boolean {
    return false
  }

  /**
   * The returned values become the signal's: the new revision, and the root as the entry below
   * which to read again.
   */
  LayoutUpdated(): [number, number] {
    return [this.revision, ROOT]
  }

  private describe(id: number): [number, Properties] {
    const item = this.items[id - 1]
    // Number 0 ends up here, as index -1 holds nothing, and so do numbers past the end of a menu
    // that has shrunk.
    if (!item) return [ROOT, { 'children-display': new dbus.Variant('s', 'submenu') }]
    if (item.type === 'separator') return [id, { type: new dbus.Variant('s', 'separator') }]
    // A single underscore marks the letter that a key chooses.
    const label = new dbus.Variant('s', item.label.replaceAll('_', '__'))
    if (item.type !== 'checkbox') return [id, { label }]
    const state = new dbus.Variant('i', item.isChecked ? 1 : 0)
    return [id, { label, 'toggle-type': new dbus.Variant('s', 'checkmark'), 'toggle-state': state }]
  }
}

TrayMenu.configureMembers({
  properties: {
    Version: { signature: 'u', access: 'read' },
    Status: { signature: 's', access: 'read' },
    TextDirection: { signature: 's', access: 'read' },
    IconThemePath: { signature: 'as', access: 'read' },
  },
  methods: {
    GetLayout: { inSignature: 'iias', outSignature: 'u(ia{sv}av)' },
    GetGroupProperties: { inSignature: 'aias', outSignature: 'a(ia{sv})' },
    Event: { inSignature: 'isvu' },
    AboutToShow: { inSignature: 'i', outSignature: 'b' },
  },
  signals: { LayoutUpdated: { signature: 'ui' } },
})

/** Alpha, red, green and blue, in place of blue, green, red and alpha. */
function toNetworkOrder(pixels: Uint8Array): Buffer {
  // `swap32` works in place, so it gets a copy and the caller's bitmap stays intact. A pixel of 1,
  // 2, 3, 4 becomes 4, 3, 2, 1. A length that isn't a multiple of four throws.
  return Buffer.from(pixels).swap32()
}
