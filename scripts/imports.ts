import { readdirSync, readFileSync } from 'node:fs'
import { dirname, join, relative, resolve, sep } from 'node:path'

const root = resolve(import.meta.dirname, '..')
/** From the ground up. Everything else in `src` stands above these. */
const layers = ['lib', 'ui', 'core']

/** The imports of the page's code that lead upwards, to another feature or out of `src`; none when all is well. */
export function wrongImports(folder = join(root, 'src')): string[] {
  const files = readdirSync(folder, { recursive: true, encoding: 'utf8' }).filter((name) =>
    /\.ts$/.test(name),
  )
  const features = files.filter((name) => name.endsWith(`${sep}about.ts`)).map(dirname)
  return files.flatMap((name) => {
    const file = join(folder, name)
    return importsOf(readFileSync(file, 'utf8'))
      .map((path) => relative(folder, resolve(dirname(file), path)))
      .filter((target) => !mayImport(name, target, features))
      .map((target) => `${relative(root, file)} must not import ${relative(root, join(folder, target))}`)
  })
}

/** `features` are the folders with an `about.ts`. What lies beside them in a subsystem's folder serves them all. */
export function mayImport(file: string, target: string, features: string[]): boolean {
  const [from, to] = [file, target].map((path) => path.split(sep)[0]!)
  // Tests start the whole town.
  if (to === '..') return /\.(test|spec|bench)\.ts$/.test(file)
  const [height, depth] = [from, to].map((name) =>
    layers.includes(name!) ? layers.indexOf(name!) : Infinity,
  )
  if (from !== to) return depth! < height!
  const owner = featureOf(target, features)
  return layers.includes(from!) || owner === undefined || owner === featureOf(file, features)
}

/** The innermost one, since a subsystem's folder may hold several. */
const featureOf = (path: string, features: string[]) =>
  features
    .filter((folder) => path.startsWith(folder + sep))
    .sort((a, b) => b.length - a.length)
    .at(0)

const importsOf = (code: string) =>
  [...code.matchAll(/(?:\bfrom|\bimport)\s*\(?\s*(['"])(\.[^'"]*)\1/g)].map(([, , path]) => path!)
