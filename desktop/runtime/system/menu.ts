/*
 * Models application and popup menus as plain objects that draw nothing. Templates become trees,
 * as `Menu` builds items and each item builds a `Menu` from its submenu array. Opening and closing
 * a popup only emits events, and a click runs the item's own handler. The application menu and the
 * command counter are shared by the whole module.
 */
import { EventEmitter } from 'node:events'
import type * as Electron from 'electron'
import { createEvent } from '../event.ts'

type ItemOptions = Electron.MenuItemConstructorOptions

/** Undefined until the host has decided. */
let applicationMenu: Menu | null | undefined
let lastCommandId = 0

const USUAL_MENU: ItemOptions[] = [
  { role: 'fileMenu', label: 'File' },
  { role: 'editMenu', label: 'Edit' },
  { role: 'viewMenu', label: 'View' },
  { role: 'windowMenu', label: 'Window' },
]

/** A menu that nobody sees: a test opens it and clicks its items by calling them. */
export class Menu extends EventEmitter {
  readonly items: MenuItem[] = []

  static buildFromTemplate(template: (ItemOptions | MenuItem)[]): Menu {
    const menu = new Menu()
    for (const item of template) menu.append(item instanceof MenuItem ? item : new MenuItem(item))
    return menu
  }

  /**
   * The usual menu is built at the first call and kept, so later calls return the same object; a
   * null that was set stays null.
   */
  static getApplicationMenu(): Menu | null {
    // The host gets one unless it says that it wants none.
    applicationMenu ??= applicationMenu === undefined ? Menu.buildFromTemplate(USUAL_MENU) : null
    return applicationMenu
  }

  static setApplicationMenu(menu: Menu | null): void {
    applicationMenu = menu
  }

  append(item: MenuItem): void {
    this.insert(this.items.length, item)
  }

  insert(position: number, item: MenuItem): void {
    // An item knows only the menu it was added to last; adding it elsewhere doesn't take it out of
    // the earlier one.
    item.menu = this
    this.items.splice(position, 0, item)
  }

  getMenuItemById(id: string): MenuItem | null {
    for (const item of this.items) {
      // The search goes depth first, so with duplicate ids one inside an earlier item's submenu
      // wins over a later item at this level.
      const found = item.id === id ? item : item.submenu?.getMenuItemById(id)
      if (found) return found
    }
    return null
  }

  popup(): void {
    this.emit('menu-will-show', createEvent())
  }

  closePopup(): void {
    this.emit('menu-will-close', createEvent())
  }
}

export class MenuItem {
  /**
   * Field initialisers run before the constructor body, so a parent is numbered before its
   * submenu: the first item gets 1 and its two children 2 and 3.
   */
  readonly commandId = ++lastCommandId
  readonly id: string
  readonly type: Electron.MenuItem['type']
  readonly role: ItemOptions['role']
  readonly accelerator: string | null
  readonly submenu: Menu | undefined
  label: string
  enabled: boolean
  visible: boolean
  checked: boolean
  menu: Menu | undefined
  private readonly action: ItemOptions['click']

  constructor(options: ItemOptions) {
    const { submenu } = options
    this.submenu = Array.isArray(submenu)
      ? Menu.buildFromTemplate(submenu)
      : (submenu as Menu | undefined)
    this.type = options.type ?? (submenu ? 'submenu' : 'normal')
    this.id = options.id ?? ''
    this.role = options.role
    this.accelerator = options.accelerator ?? null
    this.label = options.label ?? ''
    this.enabled = options.enabled ?? true
    this.visible = options.visible ?? true
    this.checked = options.checked ?? false
    this.action = options.click
  }

  click(event: unknown = {}, window?: unknown): void {
    if (!this.enabled) return
    // The box flips before the handler runs, so the handler sees the new state. A disabled item
    // does neither.
    if (this.type === 'checkbox') this.checked = !this.checked
    this.action?.(this as never, window as never, event as never)
  }
}
