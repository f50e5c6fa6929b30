import { Hono } from 'hono'
import { cors } from 'hono/cors'
import { authService } from './auth/service.ts'
import { compressed } from './compress.ts'
import { functionService } from './functions/functions.ts'
import type { Ground } from './ground.ts'
import { jobService } from './jobs.ts'
import type { Outbox } from './outbox.ts'
import { PAYMENTS, paymentService } from './payments.ts'
import { QUESTIONS, questionService } from './questions.ts'
import { restService } from './rest/service.ts'
import { ROOMS } from './rooms/server.ts'
import { storageService } from './storage/service.ts'

/** The one address behind which all services stand. Pages of any address may ask; what they get, their token decides. */
export function backendDoor(ground: Ground, outbox: Outbox, rooms: Hono) {
  const door = new Hono()
  door.use(compressed)

  // Server functions answer questions of other origins themselves, as they must on the hosted service.
  door.route('/functions/v1', functionService(ground))

  // Before the others open to every origin: a page from elsewhere must neither read the codes nor run a job.
  door.route('/', outbox.service)
  door.route('/', jobService(ground.database))
  door.route(ROOMS, rooms)
  door.route(PAYMENTS, paymentService(ground))
  door.route(QUESTIONS, questionService(ground))

  door.use(
    cors({
      origin: '*',
      allowMethods: ['GET', 'HEAD', 'POST', 'PUT', 'PATCH', 'DELETE', 'OPTIONS'],
      exposeHeaders: [
        'content-range',
        'x-supabase-api-version',
        'location',
        'tus-resumable',
        'upload-offset',
        'upload-length',
      ],
      maxAge: 3600,
    }),
  )
  door.route('/auth/v1', authService(ground, outbox))
  door.route('/rest/v1', restService(ground))
  door.route('/storage/v1', storageService(ground))

  door.notFound((c) => c.json({ message: 'There is no such service' }, 404))
  door.onError((error, c) => {
    console.error(`${c.req.method} ${c.req.path}:`, error)
    return c.json({ message: 'Something went wrong here; the server tells more' }, 500)
  })
  return door
}
