import { createDemoService } from './app.ts'
import { listen } from './listen.ts'

const port = Number(process.env.VYR_SERVICE_PORT ?? 8787)

// Started for a client, the service ends with whoever started it.
process.once('disconnect', () => process.exit())

try {
  const { origin } = await listen(createDemoService(), port)
  console.log(`The demo service answers at ${origin}. Accounts: service/README.md`)
} catch (error) {
  const taken = (error as NodeJS.ErrnoException).code === 'EADDRINUSE'
  console.error(
    taken
      ? `Port ${port} is taken. Set VYR_SERVICE_PORT to another one, or stop what uses it.`
      : error,
  )
  process.exitCode = 1
}
