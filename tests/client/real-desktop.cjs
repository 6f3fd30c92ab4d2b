// What our own runtime imagines of a desktop, on the real one that Electron needs. There another program
// and somebody who types are real too: xev and xdotool, of Debian's packages x11-utils and xdotool.
const { execFile, execFileSync, spawn } = require('node:child_process')
const events = require('node:events')

/** Nothing that the client writes by itself has this letter alone. */
const KEY = 'q'
const KEY_EVERY_MS = 50

let desktop

function realDesktop(electron) {
  desktop ??= new RealDesktop(electron)
  return desktop
}

class RealDesktop {
  otherProgram
  typing
  keys = { otherPrograms: 0, client: {} }

  constructor({ app, BrowserWindow, webContents }) {
    this.windowOf = ({ id }) => BrowserWindow.fromId(id)
    for (const page of webContents.getAllWebContents()) this.listenTo(page)
    app.on('web-contents-created', (_event, page) => this.listenTo(page))
    process.on('exit', () => this.otherProgram?.kill())
  }

  turnTo(window) {
    const turned = this.windowOf(window)
    if (turned && !turned.isFocused()) turned.focus()
  }

  async bringOtherProgramToFront() {
    this.otherProgram = spawn('xev', ['-name', 'other program', '-event', 'keyboard'])
    this.otherProgram.stdout.on('data', (text) => {
      this.keys.otherPrograms += String(text).split('KeyPress').length - 1
    })
    await events.once(this.otherProgram.stdout, 'data')
    execFileSync('xdotool', [
      'search',
      '--sync',
      '--name',
      'other program',
      'windowactivate',
      '--sync',
    ])
  }

  typeAllTheTime() {
    this.typing = setInterval(() => execFile('xdotool', ['key', KEY]), KEY_EVERY_MS)
  }

  stopTyping() {
    clearInterval(this.typing)
    return this.keys
  }

  listenTo(page) {
    page.on('before-input-event', (_event, { type, key }) => {
      if (!this.typing || type !== 'keyDown' || key !== KEY) return
      this.keys.client[page.getURL()] = (this.keys.client[page.getURL()] ?? 0) + 1
    })
  }
}

module.exports = { realDesktop }
