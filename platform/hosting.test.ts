import { expect, test } from 'vitest'
import { hostingFiles } from './hosting.ts'
import { securityHeaders } from './site.ts'

test('every kind of web server sends what this town sends, and allows the services of the settings', () => {
  const services = {
    backendUrl: 'https://town.example',
    roomUrl: 'wss://one.livekit.cloud',
    storageUrl: 'https://files.town.example',
    playerUrl: 'https://player.example/embed/',
  }
  const headers = Object.entries(securityHeaders(services))
  for (const file of Object.values(hostingFiles(services))) {
    const said = file.replaceAll(/[":]/g, '')
    for (const header of headers) expect(said).toContain(header.join(' ').replaceAll(':', ''))
    expect(file).toContain(
      'https://town.example wss://town.example https://*.livekit.cloud wss://*.livekit.cloud https://files.town.example',
    )
    expect(file).toContain('frame-src https://player.example ')
  }
})
