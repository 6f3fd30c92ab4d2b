import type { Connect } from 'vite'
import { createDemoService, type DemoService } from '../../service/app.ts'
import { serviceMiddleware } from '../../service/vite-plugin.ts'

/** Tells the server whose service is to answer. */
export const CAMERA_HEADER = 'x-camera'

/** One stand-in of the service for each camera, all behind the same server. */
export class SceneServices {
  private readonly middlewares = new Map<string, Connect.NextHandleFunction>()

  /** From now on the camera's requests reach a service that nothing has touched. */
  renew(camera: string): DemoService {
    const service = createDemoService()
    this.middlewares.set(camera, serviceMiddleware(service))
    return service
  }

  readonly answer: Connect.NextHandleFunction = (request, response, next) => {
    const middleware = this.middlewares.get(String(request.headers[CAMERA_HEADER]))
    if (middleware) middleware(request, response, next)
    else next()
  }
}
