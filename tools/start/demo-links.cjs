// Loaded into the demo's client before its own modules. The client hands links to the system's
// browser, which knows nothing of the stand-ins: it would ask the real platform for the demo's post.
// So they open in windows of the client, which is led to the stand-ins and reaches nothing else.
const { BrowserWindow, shell } = require('electron')

const HOST_UNKNOWN = -105

shell.openExternal = async (address) => showLink(address)

/** @param {string} address */
function showLink(address) {
  const window = new BrowserWindow({
    width: 1100,
    height: 640,
    autoHideMenuBar: true,
    webPreferences: { partition: 'vyr-demo-links', sandbox: true },
  })
  closeWithConsole(window)
  window.webContents.setWindowOpenHandler(({ url }) => {
    if (/^https?:/u.test(url)) showLink(url)
    return { action: 'deny' }
  })
  window.webContents.on('did-fail-load', (_event, code, _name, failed, isMainFrame) => {
    if (isMainFrame && code === HOST_UNKNOWN) load(window, noStandInPage(failed))
  })
  load(window, address)
}

/**
 * The client ends with its last window, and the user expects that to be the console.
 * @param {Electron.BrowserWindow} window
 */
function closeWithConsole(window) {
  const [oldest] = BrowserWindow.getAllWindows().toSorted((a, b) => a.id - b.id)
  const close = () => window.destroy()
  oldest?.once('closed', close)
  window.once('closed', () => oldest?.off('closed', close))
}

/** @param {Electron.BrowserWindow} window
 * @param {string} address */
function load(window, address) {
  // The window itself shows what went wrong.
  window.loadURL(address).catch(() => {})
}

/**
 * The posts, sources and media of the demo's past are made up.
 * @param {string} address
 */
function noStandInPage(address) {
  const page = `<title>VYR 演示</title>
    <body style="margin: 20vh auto; max-width: 32em; font: 16px/1.8 sans-serif; color: #333">
    <h2>演示里没有这个网站</h2>
    <p>${new URL(address).hostname} 只是示例数据里的地址，演示不会访问外部网络。</p>
    <p>你自己在演示里发布的文章，链接都能打开。</p>`
  return `data:text/html;charset=utf-8,${encodeURIComponent(page)}`
}
