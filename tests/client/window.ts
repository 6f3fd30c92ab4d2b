import { setTimeout as sleep } from 'node:timers/promises'
import type { Client } from './client.ts'

/** A window of the running client, used as a person would. */
export class ClientWindow {
  private readonly client: Client
  private readonly id: number

  constructor(client: Client, id: number) {
    this.client = client
    this.id = id
  }

  /** Runs an expression in the page. */
  async page<T>(expression: string): Promise<T> {
    return (await this.client.evaluate(
      ({ BrowserWindow }, { id, code }) =>
        BrowserWindow.fromId(id)?.webContents.executeJavaScript(code, true) as Promise<unknown>,
      { id: this.id, code: expression },
    )) as T
  }

  /** Waits until the page shows what a selector names, and clicks it with the mouse. */
  async click(selector: string): Promise<void> {
    const point = await this.find(selector)
    await this.client.evaluate(
      ({ BrowserWindow }, { id, ...place }) => {
        const contents = BrowserWindow.fromId(id)?.webContents
        for (const type of ['mouseMove', 'mouseDown', 'mouseUp'] as const) {
          contents?.sendInputEvent({ type, ...place, button: 'left', clickCount: 1 })
        }
      },
      { id: this.id, ...point },
    )
  }

  /** Replaces a field's text as a person would: a click, everything selected, then typed over. */
  async type(selector: string, text: string): Promise<void> {
    await this.find(selector)
    // Selected any earlier, the text would lose its selection to the click.
    const selected = this.page(`new Promise((resolve) => {
      document.querySelector(${JSON.stringify(selector)}).addEventListener(
        'click',
        ({ target }) => resolve(target.select()),
        { once: true },
      )
    })`)
    await this.click(selector)
    await selected
    await this.client.evaluate(
      ({ BrowserWindow }, { id, typed }) => BrowserWindow.fromId(id)?.webContents.insertText(typed),
      { id: this.id, typed: text },
    )
  }

  /** What the window shows, as PNG. */
  async picture(): Promise<Buffer> {
    const data = await this.client.evaluate(async ({ BrowserWindow }, id) => {
      const image = await BrowserWindow.fromId(id)?.webContents.capturePage()
      return image?.toPNG().toString('base64') ?? ''
    }, this.id)
    return Buffer.from(data, 'base64')
  }

  /** The middle of an element that takes input. The page may lead on to others before it is there. */
  private async find(selector: string): Promise<{ x: number; y: number }> {
    for (;;) {
      const point = await this.page<{ x: number; y: number } | undefined>(`(() => {
        const element = document.querySelector(${JSON.stringify(selector)})
        if (!element || element.disabled) return undefined
        element.scrollIntoView({ block: 'nearest' })
        const { x, y, width, height } = element.getBoundingClientRect()
        return { x: Math.round(x + width / 2), y: Math.round(y + height / 2) }
      })()`)
      if (point) return point
      await sleep(20)
    }
  }
}
