import * as THREE from 'three'
import { type GLTF, GLTFLoader } from 'three/addons/loaders/GLTFLoader.js'
import { clone } from 'three/addons/utils/SkeletonUtils.js'
import { expose } from '../../ui/expose'
import { plainMaterial } from '../adventures/join'
import soldierFile from './assets/guardian-soldier.glb?url'
import bodyFile from './assets/human-body.json?url'
import { type BodyData, makeBody, makeBones } from './body'
import { dress, makeStuffs, type Role } from './clothes'
import { animate } from './poses'
import { type Weapon, weaponMaker } from './weapon'

export type Hero = 'Akin' | 'Tola'

/** A guard or a farmer: one body, dressed by role. */
export interface Figure {
  root: THREE.Group
  body: THREE.SkinnedMesh
  /** In the order of `BONE`. */
  bones: THREE.Bone[]
  joints: BodyData['joints']
  weapon: Weapon
  role: Role
  /** The hands lie on the weapon. */
  holds: boolean
}

/** The player. */
export interface Guardian {
  root: THREE.Group
  body: THREE.SkinnedMesh
  model: THREE.Object3D
  mixer: THREE.AnimationMixer
  clips: Partial<Record<string, THREE.AnimationAction>>
  /** The model's bones by their short names. */
  mixBones: Partial<Record<string, THREE.Object3D>>
  weapon: Weapon
  role: 'player'
  real: true
  /** The run's time at the last pose. */
  lastT: number
}

type Made = Set<{ dispose(): void }>
export type Humans = Awaited<ReturnType<typeof build>>

/** The people of the campaign: guards and farmers share one body, the player is a model of their own. */
export const TavroHumans = { build }
expose('TavroHumans', TavroHumans)

let files: Promise<{ data: BodyData; soldier: GLTF }> | undefined

/** Both models travel once. After a failure the next mission asks again. */
const loadFiles = () => {
  files ??= load()
  files.catch(() => {
    files = undefined
  })
  return files
}

async function load() {
  const [answer, soldier] = await Promise.all([fetch(bodyFile), new GLTFLoader().loadAsync(soldierFile)])
  if (!answer.ok) throw new Error('Human character model could not load.')
  return { data: (await answer.json()) as BodyData, soldier }
}

/**
 * The people of one view, drawn with the page's own 3D library. Whoever calls frees what is put into `resources`. Those of
 * a role share their shapes and colours; a cheap phone (`low`) gets them in one piece each.
 */
async function build(_library: unknown, resources: Made, low = false) {
  const { data, soldier } = await loadFiles()
  const { joints } = data
  const owned = <Material extends THREE.Material>(material: Material) => {
    resources.add(material)
    for (const part of Object.values(material)) if (part instanceof THREE.Texture) resources.add(part)
    return material
  }
  const geometry = makeBody(data)
  const makeWeapon = weaponMaker(owned(plainMaterial()), low)
  // Not the one of what stands still: the card would begin anew at each change between the two.
  const stuffs = low ? owned(plainMaterial()) : makeStuffs().map(owned)
  const bodies: Partial<Record<Role, THREE.BufferGeometry>> = {}

  function make(role: Role): Figure
  function make(role?: 'player', hero?: Hero): Guardian
  function make(role: Role | 'player' = 'player', hero: Hero = 'Akin') {
    return role === 'player' ? makeGuardian(hero) : makeFigure(role)
  }

  function makeFigure(role: Role): Figure {
    bodies[role] ??= dress(geometry, joints, role, low)
    const bones = makeBones(joints)
    const body = new THREE.SkinnedMesh(bodies[role], stuffs)
    body.add(bones[0]!)
    body.updateMatrixWorld(true)
    body.bind(new THREE.Skeleton(bones))
    body.castShadow = body.receiveShadow = true
    // Wide enough for every pose, also for the fall.
    body.boundingSphere = new THREE.Sphere(new THREE.Vector3(0, 1, 0), 2)
    const weapon = makeWeapon()
    weapon.g.position.set(-0.12, -0.12, 0.3)
    weapon.g.visible = role === 'enemy'
    bones[1]!.add(weapon.g)
    const root = new THREE.Group()
    root.add(body)
    return { root, body, bones, joints, weapon, role, holds: false }
  }

  function makeGuardian(hero: Hero): Guardian {
    const model = clone(soldier.scene)
    const mixBones: Guardian['mixBones'] = {}
    let body: THREE.SkinnedMesh | undefined
    model.traverse((part) => {
      if (part instanceof THREE.Bone) mixBones[part.name.replace(/^mixamorig:?/, '')] = part
      if (!(part instanceof THREE.Mesh)) return
      if (part instanceof THREE.SkinnedMesh) body ??= part
      part.castShadow = part.receiveShadow = true
      part.frustumCulled = false
      part.material = owned(tinted(part.material, hero))
    })
    // It looks along −z in its file.
    const turned = new THREE.Group()
    turned.rotation.y = Math.PI
    turned.add(model)
    const weapon = makeWeapon()
    weapon.g.position.set(-0.12, 1.32, 0.35)
    const root = new THREE.Group()
    root.add(turned, weapon.g)

    const mixer = new THREE.AnimationMixer(model)
    const clips = Object.fromEntries(
      soldier.animations.map((clip) => {
        const action = mixer.clipAction(clip).play()
        action.setEffectiveWeight(clip.name === 'Idle' ? 1 : 0)
        return [clip.name, action]
      }),
    )
    return { root, body: body!, model, mixer, clips, mixBones, weapon, role: 'player', real: true, lastT: 0 }
  }

  return { make, animate, makeWeapon, geometry }
}

function tinted(material: THREE.MeshStandardMaterial, hero: Hero) {
  const own = material.clone()
  own.roughness = Math.max(0.45, own.roughness || 0.6)
  if (own.name === 'VanguardBodyMat') own.color.set(hero === 'Tola' ? '#a2b08f' : '#8f9d80')
  return own
}

declare global {
  interface Window {
    TavroHumans?: typeof TavroHumans
  }
}
