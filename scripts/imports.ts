import { readdirSync, readFileSync } from 'node:fs'
import { dirname, join, relative, resolve, sep } from 'node:path'

const root = resolve(import.meta.dirname, '..')
/** From the ground up. Every other folder of `src` is a feature and stands above these. */
const layers = ['lib', 'ui', 'core']

/** The imports of the page's code that lead upwards, to another feature or out of `src`; none when all is well. */
export function wrongImports(folder = join(root, 'src')): string[] {
  return readdirSync(folder, { recursive: true, encoding: 'utf8' })
    .filter((name) => /\.ts$/.test(name) && name.includes(sep))
    .flatMap((name) => {
      const file = join(folder, name)
      return importsOf(readFileSync(file, 'utf8'))
        .map((path) => relative(folder, resolve(dirname(file), path)))
        .filter((target) => !mayImport(name, target))
        .map((target) => `${relative(root, file)} must not import ${relative(root, join(folder, target))}`)
    })
}

export function mayImport(file: string, target: string): boolean {
  const [from, to] = [file, target].map((path) => path.split(sep)[0]!)
  if (from === to) return true
  const [height, depth] = [from, to].map((name) =>
    layers.includes(name!) ? layers.indexOf(name!) : Infinity,
  )
  return to !== '..' && depth! < height!
}

const importsOf = (code: string) =>
  [...code.matchAll(/(?:\bfrom|\bimport)\s*\(?\s*(['"])(\.[^'"]*)\1/g)].map(([, , path]) => path!)
