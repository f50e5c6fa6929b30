/*
 * Checks the camera, the body with its bones and clothes, and the saved journey by calling their
 * functions directly, without drawing a picture. The camera tests share one run but make their own
 * cameras, and the journey tests build their saves from real snapshots.
 */
import * as THREE from 'three'
import { describe, expect, test } from 'vitest'
import bodyData from './assets/human-body.json'
import { BONE, type BodyData, followed, makeBones, partAt } from './body'
import { boulder, hillside, makeChase } from './camera'
import { heading } from './hud'
import { create, snapshot } from './mission'
import { atStake, goesOn, isDone, newJourney, nextMission, reopened } from './saved'

describe('the camera', () => {
  const run = create(0)

  test('looks neither under nor over itself, and turns without end', () => {
    const chase = makeChase(run, [])
    chase.look(0, 9000)
    expect(chase.getPitch()).toBe(0.9)
    chase.look(-9000, -9000)
    // Pitch stops at its limit while yaw does not: 9000 units of movement at 0.004 each make 36,
    // several full turns.
    expect([chase.getPitch(), chase.getYaw()]).toEqual([-0.8, 36])
    chase.resetLook()
    chase.place(run)
    const { direction } = chase.aimRay()
    // Adding 0 turns a rounded -0 into 0, which toEqual would otherwise tell apart.
    expect([direction.x, direction.y, direction.z].map((n) => Math.round(n * 100) / 100 + 0)).toEqual([
      0, -0.02, -1,
    ])
  })

  test('stays before a rock and over the ground', () => {
    const rock = new THREE.Object3D()
    rock.position.set(run.x + 0.4, run.y + 1.5, run.z + 4)
    // The rock belongs to no scene that would do this, so its new position must be carried into
    // its matrix by hand.
    rock.updateMatrixWorld()
    const far = (chase: ReturnType<typeof makeChase>) => {
      chase.place(run)
      return chase.camera.position.z - run.z
    }
    expect(far(makeChase(run, []))).toBeCloseTo(5.2, 1)
    // The rock's middle is 4 behind the walker; less its radius of 1 and a gap of 0.18, that
    // leaves 2.82 instead of the free 5.2.
    expect(far(makeChase(run, [boulder(rock, () => 1)]))).toBeCloseTo(4 - 1 - 0.18, 1)
    const low = makeChase(run, [hillside(0)])
    low.look(0, -9000)
    low.place(run)
    expect(low.camera.position.y).toBeGreaterThan(run.y + 0.1)
  })

  test('tells the way', () => {
    expect([0, Math.PI / 2, Math.PI, -Math.PI / 2, 8 * Math.PI].map(heading)).toEqual([
      'N',
      'W',
      'S',
      'E',
      'N',
    ])
  })
})

describe('a body', () => {
  const { joints } = bodyData as unknown as BodyData

  test('hangs on its bones', () => {
    const cases: [place: [number, number, number], bone: string][] = [
      [[0, 1.7, 0], 'head'],
      [[0.2, 1.45, 0], 'chest'],
      [[0.3, 1.42, 0], 'larm'],
      [[-0.68, 1.1, 0], 'rhand'],
      [[0.13, 0.3, 0], 'lshin'],
      [[0.02, 0.9, 0], 'hips'],
    ]
    for (const [place, bone] of cases) {
      // Sorted by share, so the first entry is the bone that pulls hardest at this place.
      const bones = followed(place, joints).sort((a, b) => b[1] - a[1])
      expect(bones[0]![0], String(place)).toBe(bone)
      expect(bones.reduce((sum, [, share]) => sum + share, 0)).toBeCloseTo(1)
    }
    const bones = makeBones(joints)
    bones[BONE.hips]!.updateMatrixWorld(true)
    expect(bones[BONE.lhand]!.getWorldPosition(new THREE.Vector3()).x).toBeCloseTo(joints.lhand[0])
  })

  test('wears its clothes where they belong', () => {
    expect([
      partAt(0, 1.82, 0),
      partAt(0.1, 0.1, 0),
      partAt(0, 0.6, 0),
      partAt(0.3, 1.4, 0),
      partAt(0, 1.7, 0.1),
    ]).toEqual(['hair', 'boots', 'trousers', 'top', 'skin'])
  })
})

describe('a journey', () => {
  // Progress 3 means that all three points are done, which opens the next chapter: saved(4, 3) has
  // highest 5, while saved(9, 3) stays at 9.
  const saved = (chapter: number, progress: number) => ({
    ...newJourney(),
    run: { ...snapshot(create(chapter)), progress, highest: Math.min(9, chapter + (progress === 3 ? 1 : 0)) },
  })

  test('goes on where it was left', () => {
    const done = reopened(saved(4, 3))
    expect([done.highest, nextMission(done), isDone(done, 4), isDone(done, 5)]).toEqual([5, 5, true, false])
    const open = reopened(saved(2, 1))
    expect(goesOn(open, 2)?.progress).toBe(1)
    // A run made at another difficulty is not continued, yet the next line shows that it still
    // counts as something to lose.
    expect(goesOn({ ...open, difficulty: 'hard' }, 2)).toBeNull()
    expect(atStake({ ...open, difficulty: 'hard' }, 2)).not.toBeNull()
    expect(atStake(done, 0)).toBeNull()
    expect(reopened(saved(9, 3)).campaignComplete).toBe(true)
  })

  test('forgets what no page of ours has written', () => {
    expect(
      reopened({ highest: 12, quality: 'best', difficulty: 'toString', hero: 7, run: { version: 1 } }),
    ).toEqual({
      ...newJourney(),
      highest: 9,
    })
    expect(reopened(null)).toEqual(newJourney())
  })
})
