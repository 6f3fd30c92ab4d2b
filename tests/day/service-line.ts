import { once } from 'node:events'
import { connect, createServer, type AddressInfo, type Socket } from 'node:net'
import type { DemoService } from '../../service/app.ts'
import { ConnectionLost } from '../../service/faults.ts'
import { listen } from '../../service/listen.ts'

/** `broken` resets every connection, like a server that is down. `silent` never answers. */
export type Absence = 'broken' | 'silent'

/** Something that has reached the service. */
export interface Message {
  /** Like "POST /api/error-logs", or "control pong". */
  route: string
  /** All of it but the header that signs it. */
  text: string
}

/** The only way to the service, for requests and the control channel alike. It can be cut. */
export class ServiceLine {
  readonly messages: Message[] = []
  origin = ''

  private readonly relay = createServer((socket) => this.accept(socket))
  private readonly clientEnds = new Set<Socket>()
  private readonly serviceEnds = new Set<Socket>()
  private server: Awaited<ReturnType<typeof listen>> | undefined
  private absence: Absence | undefined
  private trap: { route: RegExp; left: number; spring: () => void } | undefined

  static async open(service: DemoService): Promise<ServiceLine> {
    const line = new ServiceLine()
    line.overhearControl(service)
    const fetch = (request: Request | URL | string) => line.carry(request as Request, service)
    line.server = await listen({ ...service, fetch })
    await once(line.relay.listen(0, '127.0.0.1'), 'listening')
    line.origin = `http://127.0.0.1:${(line.relay.address() as AddressInfo).port}`
    return line
  }

  get isCut(): boolean {
    return this.absence !== undefined
  }

  cut(absence: Absence): void {
    this.absence = absence
    for (const socket of this.serviceEnds) socket.destroy()
    if (absence === 'broken') this.resetClients()
  }

  /** Cuts the line under the `nth` such request from now on, which is lost with it. */
  cutAt(route: RegExp, nth: number, absence: Absence, onCut: () => void): void {
    const spring = () => {
      this.trap = undefined
      this.cut(absence)
      onCut()
    }
    this.trap = { route, left: nth, spring }
  }

  mend(): void {
    this.absence = undefined
    this.resetClients()
  }

  async close(): Promise<void> {
    this.cut('broken')
    this.relay.close()
    await this.server?.close()
  }

  private accept(clientEnd: Socket): void {
    keep(clientEnd, this.clientEnds)
    if (this.absence === 'broken') clientEnd.resetAndDestroy()
    if (this.absence || !this.server) return
    const serviceEnd = connect(Number(new URL(this.server.origin).port), '127.0.0.1')
    keep(serviceEnd, this.serviceEnds)
    clientEnd.pipe(serviceEnd).pipe(clientEnd, { end: false })
    clientEnd.on('close', () => serviceEnd.destroy())
    serviceEnd.on('close', () => {
      if (!this.absence) clientEnd.end()
    })
  }

  private resetClients(): void {
    for (const socket of this.clientEnds) socket.destroy()
  }

  private async carry(request: Request, service: DemoService): Promise<Response> {
    const route = `${request.method} ${new URL(request.url).pathname}`
    const headers = [...request.headers].filter(([name]) => name !== 'authorization')
    const body = await request
      .clone()
      .text()
      .catch(() => {
        throw new ConnectionLost()
      })
    this.messages.push({ route, text: [request.url, ...headers, body].join('\n') })
    if (this.trap?.route.test(route) && --this.trap.left === 0) this.trap.spring()
    if (this.absence) throw new ConnectionLost()
    return service.fetch(request)
  }

  private overhearControl({ control }: DemoService): void {
    const open = control.open.bind(control)
    control.open = (socket) => {
      const { receive, closed } = open(socket)
      const overhear = (text: string) => {
        const { type } = JSON.parse(text) as { type: string }
        this.messages.push({ route: `control ${type}`, text })
        receive(text)
      }
      return { receive: overhear, closed }
    }
  }
}

function keep(socket: Socket, open: Set<Socket>): void {
  open.add(socket.setNoDelay())
  socket.on('close', () => open.delete(socket))
  socket.on('error', () => {})
}
