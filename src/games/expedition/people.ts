import * as THREE from 'three'
import { type GLTF, GLTFLoader } from 'three/addons/loaders/GLTFLoader.js'
import { clone } from 'three/addons/utils/SkeletonUtils.js'
import { plainMaterial } from '../adventures/join'
import soldierFile from './assets/guardian-soldier.glb?url'
import bodyFile from './assets/human-body.json?url'
import { BONES, type BodyData, type Bones, makeBones } from './body'
import { dress, makeStuffs, type Role } from './clothes'
import { type Weapon, weaponMaker } from './weapon'

export type Hero = 'Akin' | 'Tola'

/** A guard or a farmer: one body, dressed by role. */
export interface Figure {
  root: THREE.Group
  body: THREE.SkinnedMesh
  bones: Bones
  joints: BodyData['joints']
  weapon: Weapon | null
}

/** The player. */
export interface Guardian {
  root: THREE.Group
  mixer: THREE.AnimationMixer
  clips: Partial<Record<string, THREE.AnimationAction>>
  /** The model's bones by their short names. */
  bones: Partial<Record<string, THREE.Object3D>>
  weapon: Weapon
  /** The run's time at the last pose. */
  posedAt: number
}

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

/** The people of one view. Those of a role share their shapes and colours; a cheap phone gets them in one piece each. */
export async function makePeople(plain: THREE.Material, low: boolean) {
  const { data, soldier } = await loadFiles()
  const makeWeapon = weaponMaker(plain, low)
  // Not the one of what stands still: the card would begin anew at each change between the two.
  const stuffs = low ? plainMaterial() : makeStuffs()
  const bodies: Partial<Record<Role, THREE.BufferGeometry>> = {}

  return {
    makeWeapon,

    make(role: Role): Figure {
      bodies[role] ??= dress(data, role, low)
      const bones = makeBones(data.joints)
      const body = new THREE.SkinnedMesh(bodies[role], stuffs)
      body.add(bones.hips)
      body.updateMatrixWorld(true)
      body.bind(new THREE.Skeleton(BONES.map((name) => bones[name])))
      body.castShadow = body.receiveShadow = true
      // Wide enough for every pose, also for the fall.
      body.boundingSphere = new THREE.Sphere(new THREE.Vector3(0, 1, 0), 2)
      const weapon = role === 'guard' ? makeWeapon() : null
      if (weapon) {
        weapon.group.position.set(-0.12, -0.12, 0.3)
        bones.chest.add(weapon.group)
      }
      const root = new THREE.Group()
      root.add(body)
      return { root, body, bones, joints: data.joints, weapon }
    },

    makeGuardian(hero: Hero): Guardian {
      const model = clone(soldier.scene)
      const bones: Guardian['bones'] = {}
      model.traverse((part) => {
        if (part instanceof THREE.Bone) bones[part.name.replace(/^mixamorig:?/, '')] = part
        if (!(part instanceof THREE.Mesh)) return
        part.castShadow = part.receiveShadow = true
        part.frustumCulled = false
        part.material = tinted(part.material, hero)
      })
      // It looks along −z in its file.
      const turned = new THREE.Group()
      turned.rotation.y = Math.PI
      turned.add(model)
      const weapon = makeWeapon()
      weapon.group.position.set(-0.12, 1.32, 0.35)
      const root = new THREE.Group()
      root.add(turned, weapon.group)

      const mixer = new THREE.AnimationMixer(model)
      const clips = Object.fromEntries(
        soldier.animations.map((clip) => {
          const action = mixer.clipAction(clip).play()
          action.setEffectiveWeight(clip.name === 'Idle' ? 1 : 0)
          return [clip.name, action]
        }),
      )
      return { root, mixer, clips, bones, weapon, posedAt: 0 }
    },
  }
}

function tinted(material: THREE.MeshStandardMaterial, hero: Hero) {
  const own = material.clone()
  own.roughness = Math.max(0.45, own.roughness || 0.6)
  if (own.name === 'VanguardBodyMat') own.color.set(hero === 'Tola' ? '#a2b08f' : '#8f9d80')
  return own
}
