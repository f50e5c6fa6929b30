import { forever, type Services, securityHeaders, types } from './site.ts'

/**
 * What web servers need to know to answer as this town does: what the page may load, how long a browser keeps what, and
 * that everything has been packed already. One file for each kind of server, by its path.
 */
export function hostingFiles(services: Services): Record<string, string> {
  const headers = Object.entries(securityHeaders(services))
  return {
    'hosting/nginx.conf': nginx(headers),
    'hosting/Caddyfile': caddy(headers),
    'dist/_headers': folderHost(headers),
  }
}

type Headers = [name: string, value: string][]

/** One `add_header` in a location would take away all others, so there are no locations. */
const nginx = (
  headers: Headers,
) => `# Written by npm run build. Include it in the site's server block, after "root".
index index.html;
error_page 404 /404.html;
gzip_static on;
gzip_vary on;
types {
${Object.entries(types)
  .map(([ending, type]) => `  "${type}" ${ending.slice(1)};`)
  .join('\n')}
}
set $keep no-cache;
if ($uri ~ ^/assets/) { set $keep "${forever}"; }
add_header cache-control $keep always;
${headers.map(([name, value]) => `add_header ${name} "${value}" always;`).join('\n')}
`

const caddy = (headers: Headers) => `# Written by npm run build. Import it in the site's block, after "root".
header {
${headers.map(([name, value]) => `  ${name} "${value}"`).join('\n')}
}
@fixed path /assets/*
@fresh not path /assets/*
header @fixed cache-control "${forever}"
header @fresh cache-control no-cache
@manifest path *.webmanifest
header @manifest content-type "${types['.webmanifest']}"
file_server {
  precompressed br gzip
}
handle_errors {
  header cache-control no-cache
  rewrite * /404.html
  file_server
}
`

/** Hosts that serve a folder pack by themselves, and let the browser ask again for whatever has no rule. */
const folderHost = (headers: Headers) => `/*
${headers.map(([name, value]) => `  ${name}: ${value}`).join('\n')}
/assets/*
  cache-control: ${forever}
`
