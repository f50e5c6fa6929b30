"""Makes the people of the expedition: blender -b -P scripts/games-expedition/make-people.py
(apt-get install blender python3-numpy). Guards and workers share one body, which the page dresses and moves;
the guardian comes with clothes, bones and three clips."""

import json
import math
import sys
from pathlib import Path

import bmesh
import bpy
import numpy as np
from mathutils import Quaternion, Vector

HERE = Path(__file__).parent
sys.path.insert(0, str(HERE))
import body  # noqa: E402
from shapes import openness, surface  # noqa: E402

OUT = HERE.parent.parent / "src/games/expedition/assets"
BONES = body.JOINTS


def thin_out(points, quads, most, keep=None):
    """A mesh of at most so many triangles. `keep` tells from 0 to 1 how dear each point is."""
    mesh = bpy.data.meshes.new("shape")
    mesh.from_pydata(points.tolist(), [], quads.tolist())
    thing = bpy.data.objects.new("shape", mesh)
    bpy.context.collection.objects.link(thing)
    bpy.context.view_layer.objects.active = thing
    less = thing.modifiers.new("less", "DECIMATE")
    less.ratio = most / (2 * len(quads))
    less.use_collapse_triangulate = True
    if keep is not None:
        group = thing.vertex_groups.new(name="dear")
        for step in range(11):
            group.add(np.flatnonzero(np.round(keep * 10) == step).tolist(), 1 - 0.09 * step, "REPLACE")
        less.vertex_group = "dear"
        less.vertex_group_factor = 1.5
    bpy.ops.object.modifier_apply(modifier="less")
    return thing


def cut(thing, planes):
    """New edges where a plane meets the part of the mesh that `where` picks, so that colours end in a clean line."""
    form = bmesh.new()
    form.from_mesh(thing.data)
    for at, along, where in planes:
        faces = [face for face in form.faces if where(face.calc_center_median())]
        parts = {part for face in faces for part in (face, *face.edges, *face.verts)}
        bmesh.ops.bisect_plane(form, geom=list(parts), dist=0.001, plane_co=at, plane_no=along)
    bmesh.ops.triangulate(form, faces=form.faces)
    bmesh.ops.dissolve_degenerate(form, edges=form.edges, dist=0.0006)
    bmesh.ops.triangulate(form, faces=form.faces)
    form.to_mesh(thing.data)
    form.free()


def part(thing, shown):
    """Gives each side of a seam corners of its own, so that no colour runs into the next."""
    form = bmesh.new()
    form.from_mesh(thing.data)
    seams = [edge for edge in form.edges if len({shown(face.calc_center_median()) for face in edge.link_faces}) > 1]
    bmesh.ops.split_edges(form, edges=seams)
    form.to_mesh(thing.data)
    form.free()


def mesh_of(thing):
    points = np.array([vertex.co for vertex in thing.data.vertices], np.float32)
    return points, np.array([face.vertices for face in thing.data.polygons])


def dear(points):
    """Faces and hands are looked at; trousers are not."""
    return np.where(points[:, 1] > 1.6, 1.0, np.where(np.abs(points[:, 0]) > 0.58, 0.7, 0.0))


# The lines between skin, shirt, trousers, boots and hair.
SEAMS = [
    ((0, 0.16, 0), (0, 1, 0), lambda c: c.y < 0.3),
    ((0, 1.035, 0), (0, 1, 0), lambda c: abs(c.x) < 0.3 and 0.9 < c.y < 1.2),
    ((0, 1.575, 0), (0, 1, 0), lambda c: abs(c.x) < 0.235 and c.y > 1.5),
    ((0.34, 0, 0), (1, 0, 0), lambda c: c.x > 0.25),
    ((-0.34, 0, 0), (1, 0, 0), lambda c: c.x < -0.25),
    ((0, 1.795, 0), (0, 1, 0), lambda c: c.y > 1.7),
    ((0, 1.73, 0), (0, 1, 0), lambda c: c.y > 1.65 and c.z < 0),
    ((0, 0, -0.025), (0, 0, 1), lambda c: 1.72 < c.y < 1.8),
]
# Between the lips it is dark.
MOUTH = 1.6665
SEAMS += [((0, MOUTH + up, 0), (0, 1, 0), lambda c: abs(c.x) < 0.026 and abs(c.y - MOUTH) < 0.012 and c.z > 0.05) for up in (-0.004, 0, 0.004)]


# The guardian's sleeves are long, and shirt and trousers of one cloth.
CLOTHES_SEAMS = [seam for seam in SEAMS if seam[0] not in ((0, 1.035, 0), (0.34, 0, 0), (-0.34, 0, 0), (0, 1.795, 0))] + [
    ((0.60, 0, 0), (1, 0, 0), lambda c: c.x > 0.5),
    ((-0.60, 0, 0), (1, 0, 0), lambda c: c.x < -0.5),
]


def shades(points):
    x, y, z = points.T
    line = np.clip(1 - np.abs(y - MOUTH) / 0.0035, 0, 1) * np.clip((0.027 - np.abs(x)) / 0.008, 0, 1) * (z > 0.05)
    return openness(body.villager, points) * (1 - 0.75 * line)


def write_body():
    points, quads = surface(body.villager, (-0.80, -0.01, -0.2), (0.80, 1.875, 0.22), 0.005)
    thing = thin_out(points, quads, 5200, dear(points))
    cut(thing, SEAMS)
    points, triangles = mesh_of(thing)
    data = {
        "source": "Made by scripts/games-expedition/make-people.py",
        "positions": np.round(points, 4).ravel().tolist(),
        "indices": triangles.ravel().tolist(),
        "shades": np.round(shades(points), 2).tolist(),
        "joints": {name: [round(float(n), 4) for n in place] for name, place in BONES.items()},
    }
    (OUT / "human-body.json").write_text(json.dumps(data, separators=(",", ":")))
    print("body", len(points), "points", len(triangles), "triangles")


# ---- The guardian

RIG = "mixamorig:"
# Each bone with the one that carries it, and where it begins and ends. He looks along +y here, and z is up.
SPINE = [
    ("Hips", None, (0, 1.0, 0), (0, 1.1, 0)),
    ("Spine", "Hips", (0, 1.1, 0), (0, 1.22, 0)),
    ("Spine1", "Spine", (0, 1.22, 0), (0, 1.36, 0)),
    ("Spine2", "Spine1", (0, 1.36, 0), (0, 1.53, -0.015)),
    ("Neck", "Spine2", (0, 1.53, -0.015), (0, 1.65, 0)),
    ("Head", "Neck", (0, 1.65, 0), (0, 1.85, 0)),
]


def limbs(side):
    mark, sign = ("Left", 1) if side == "l" else ("Right", -1)
    joint = {name[1:]: place for name, place in BONES.items() if name[0] == side}
    finger = (joint["hand"][0] + 0.09 * sign, joint["hand"][1] - 0.09, joint["hand"][2] + 0.01)
    ankle = joint["foot"]
    ball = (ankle[0] + 0.012 * sign, 0.03, 0.085)
    toe = (ankle[0] + 0.02 * sign, 0.03, 0.16)
    return [
        (mark + "Shoulder", "Spine2", (0.03 * sign, 1.50, -0.015), joint["arm"]),
        (mark + "Arm", mark + "Shoulder", joint["arm"], joint["forearm"]),
        (mark + "ForeArm", mark + "Arm", joint["forearm"], joint["hand"]),
        (mark + "Hand", mark + "ForeArm", joint["hand"], finger),
        (mark + "UpLeg", "Hips", joint["thigh"], joint["shin"]),
        (mark + "Leg", mark + "UpLeg", joint["shin"], ankle),
        (mark + "Foot", mark + "Leg", ankle, ball),
        (mark + "ToeBase", mark + "Foot", ball, toe),
    ]


SKELETON = SPINE + limbs("l") + limbs("r")


def turned(points):
    """From the shapes' space (x left, y up, z ahead) to Blender's (x right, y ahead, z up)."""
    p = np.asarray(points)
    return np.stack([-p[..., 0], p[..., 2], p[..., 1]], -1)


def weights(points, names):
    """How much each point follows the bones beside it."""
    far = []
    for name, _, a, b in SKELETON:
        if name not in names:
            far.append(np.full(len(points), 9.0))
            continue
        a, b = np.array(a), np.array(b)
        h = np.clip((points - a) @ (b - a) / ((b - a) @ (b - a)), 0, 1)
        d = np.linalg.norm(points - a - h[:, None] * (b - a), axis=1)
        # An arm that hangs beside the body does not follow it, nor one leg the other.
        if name.startswith("Left"):
            d = d + np.clip(-points[:, 0] * 4, 0, 1)
        if name.startswith("Right"):
            d = d + np.clip(points[:, 0] * 4, 0, 1)
        far.append(d)
    near = 1 / (0.02 + np.stack(far, 1)) ** 4
    cutoff = np.sort(near, 1)[:, -4][:, None]
    near = np.where(near < np.maximum(cutoff, near.max(1, keepdims=True) * 0.03), 0, near)
    return near / near.sum(1, keepdims=True)


LIMBS = [name for name, *_ in SKELETON]
TRUNK = ["Spine", "Spine1", "Spine2"]
# Each piece: its shape, the space that holds it, its triangles, the bones that it follows, its material.
PIECES = [
    ("body", lambda p: body.person(p, 0.60), (-0.80, -0.01, -0.2), (0.80, 1.875, 0.22), 5600, LIMBS, None),
    ("vest", body.vest, (-0.24, 1.0, -0.2), (0.24, 1.7, 0.22), 1500, TRUNK, "Gear"),
    ("belt", body.belt, (-0.26, 0.9, -0.2), (0.26, 1.15, 0.2), 500, ["Hips", "Spine"], "Leather"),
    ("pack", body.pack, (-0.24, 1.05, -0.36), (0.24, 1.6, -0.05), 1300, ["Spine1", "Spine2"], "Pack"),
    ("bedroll", body.bedroll, (-0.24, 1.45, -0.32), (0.24, 1.7, -0.08), 420, ["Spine2"], "Bedroll"),
    ("hat", body.hat, (-0.22, 1.68, -0.24), (0.22, 1.95, 0.22), 900, ["Head"], "VanguardBodyMat"),
    ("scarf", body.scarf, (-0.16, 1.38, -0.16), (0.16, 1.66, 0.16), 600, ["Spine2", "Neck"], "Scarf"),
]
# The cloth takes the hero's colour in the game. All else is one material, whose corners bring their own.
COLOURS = {
    "VanguardBodyMat": "ffffff",
    "Skin": "7a4c31",
    "Hair": "17130f",
    "Boots": "35281d",
    "Gear": "5a563f",
    "Leather": "4a3523",
    "Pack": "6c6647",
    "Bedroll": "a08c62",
    "Scarf": "c8862a",
}


def colour(code):
    parts = [int(code[i : i + 2], 16) / 255 for i in (0, 2, 4)]
    return [((c + 0.055) / 1.055) ** 2.4 if c > 0.04 else c / 12.92 for c in parts]


def cloth():
    """Blotches of leaf and earth over a weave, the same on all four sides."""
    size = 256
    random = np.random.default_rng(7)
    f = np.hypot(*np.meshgrid(np.fft.fftfreq(size) * size, np.fft.fftfreq(size) * size))

    def blotches(low, high):
        spectrum = np.fft.fft2(random.standard_normal((size, size))) * np.exp(-(((f - low) / high) ** 2))
        field = np.fft.ifft2(spectrum).real
        return field / field.std()

    tone = np.full((size, size, 3), (0.66, 0.68, 0.55))
    for (low, high), limit, shade in (((3, 2), 0.5, (0.52, 0.56, 0.39)), ((4, 2), 0.75, (0.46, 0.41, 0.31)), ((5, 2), 1.1, (0.78, 0.77, 0.64))):
        edge = np.clip((blotches(low, high) - limit) * 5, 0, 1)[..., None]
        tone = tone * (1 - edge) + np.array(shade) * edge
    row, column = np.indices((size, size))
    weave = 1 + 0.05 * np.where((row // 2 + column // 2) % 2, 1, -1) + 0.03 * random.standard_normal((size, size))
    picture = bpy.data.images.new("cloth", size, size)
    picture.pixels = np.dstack([np.clip(tone * weave[..., None], 0, 1), np.ones((size, size))]).ravel().astype(np.float32)
    picture.file_format = "JPEG"
    picture.pack()
    return picture


def material(name, picture):
    made = bpy.data.materials.new(name)
    made.use_nodes = True
    surface_of = made.node_tree.nodes["Principled BSDF"]
    surface_of.inputs["Base Color"].default_value = (1, 1, 1, 1)
    surface_of.inputs["Roughness"].default_value = 0.85
    if picture:
        image = made.node_tree.nodes.new("ShaderNodeTexImage")
        image.image = picture
        made.node_tree.links.new(image.outputs["Color"], surface_of.inputs["Base Color"])
    return made


def material_of(centre):
    """What the body shows at a place: the guardian wears long sleeves, and the shirt like the trousers."""
    x, y, z = abs(centre[0]), centre[1], centre[2]
    if y < 0.16:
        return "Boots"
    if (y < 1.575 and x < 0.235) or y < 1.035 or (x < 0.60 and y < 1.57):
        return "VanguardBodyMat"
    return "Hair" if y > 1.73 and z < -0.025 else "Skin"


def build_guardian():
    rig = bpy.data.objects.new("Guardian", bpy.data.armatures.new("Guardian"))
    bpy.context.collection.objects.link(rig)
    bpy.context.view_layer.objects.active = rig
    bpy.ops.object.mode_set(mode="EDIT")
    for name, parent, a, b in SKELETON:
        bone = rig.data.edit_bones.new(RIG + name)
        bone.head, bone.tail = turned(a), turned(b)
        bone.parent = rig.data.edit_bones[RIG + parent] if parent else None
    bpy.ops.object.mode_set(mode="OBJECT")

    materials = [material("VanguardBodyMat", cloth()), material("Kit", None)]
    things = []
    for piece, shape, low, high, most, follows, stuff in PIECES:
        points, quads = surface(shape, low, high, 0.005 if piece != "pack" else 0.006)
        thing = thin_out(points, quads, most, dear(points) if piece == "body" else None)
        if piece == "body":
            cut(thing, CLOTHES_SEAMS)
            part(thing, material_of)
        points, triangles = mesh_of(thing)
        mesh = thing.data
        thing.vertex_groups.clear()
        for one in materials:
            mesh.materials.append(one)
        shade = np.clip(openness(shape, points) * 0.75 + 0.25, 0, 1)
        if piece == "body":
            # Under vest, pack and hat it is darker.
            over = np.minimum.reduce([part(points) for part in (body.vest, body.pack, body.hat, body.belt)])
            shade *= np.clip(0.55 + over * 9, 0.55, 1)
        tones = np.ones((len(points), 4), np.float32)
        # The cloth is laid on from the side that a triangle faces most.
        uv = mesh.uv_layers.new(name="cloth")
        for face, corners in zip(mesh.polygons, triangles):
            shown = stuff or material_of(points[corners].mean(0))
            face.material_index = 0 if shown == "VanguardBodyMat" else 1
            face.use_smooth = True
            tones[corners, :3] = np.array(colour(COLOURS[shown])) * shade[corners, None]
            u = 2 if abs(face.normal.x) > abs(face.normal.z) else 0
            for loop, corner in zip(face.loop_indices, corners):
                uv.data[loop].uv = (points[corner][u] / 0.45, points[corner][1] / 0.45)
        mesh.color_attributes.new("Colour", "BYTE_COLOR", "POINT").data.foreach_set("color", tones.ravel())

        follow = weights(points, follows)
        for i, (name, *_) in enumerate(SKELETON):
            if not follow[:, i].any():
                continue
            group = thing.vertex_groups.new(name=RIG + name)
            for vertex in np.flatnonzero(follow[:, i]):
                group.add([int(vertex)], float(follow[vertex, i]), "REPLACE")
        mesh.vertices.foreach_set("co", turned(points).astype(np.float32).ravel())
        mesh.update()
        things.append(thing)

    bpy.ops.object.select_all(action="DESELECT")
    for thing in things:
        thing.select_set(True)
    bpy.context.view_layer.objects.active = things[0]
    bpy.ops.object.join()
    figure = bpy.context.view_layer.objects.active
    figure.name = figure.data.name = "Guardian body"
    figure.parent = rig
    figure.modifiers.new("bones", "ARMATURE").object = rig
    print("guardian", len(figure.data.vertices), "points", len(figure.data.polygons), "triangles")
    return rig


# ---- How he moves

RIGHT, AHEAD, UP = Vector((1, 0, 0)), Vector((0, 1, 0)), Vector((0, 0, 1))


def turn(axis, angle):
    return Quaternion(axis, angle)


def pose(rig, turns, lift=0.0, frame=1):
    """Turns each bone about the axes of the room, as its parent carries it."""
    for name, *_ in SKELETON:
        bone = rig.pose.bones[RIG + name]
        rest = bone.bone.matrix_local.to_quaternion()
        bone.rotation_mode = "QUATERNION"
        now = rest.inverted() @ turns.get(name, Quaternion()) @ rest
        if bone.rotation_quaternion.dot(now) < 0:
            now = -now
        bone.rotation_quaternion = now
        bone.keyframe_insert("rotation_quaternion", frame=frame)
    hips = rig.pose.bones[RIG + "Hips"]
    hips.location = hips.bone.matrix_local.to_quaternion().inverted() @ Vector((0, 0, lift))
    hips.keyframe_insert("location", frame=frame)


THIGH, SHIN = 0.427, 0.427
HIP_HEIGHT = 0.94 - 0.09


def reach(ahead, down):
    """How far thigh and knee turn to bring the ankle there, seen from the hip."""
    far = min(math.hypot(ahead, down), THIGH + SHIN - 0.003)
    bend = math.acos((THIGH**2 + SHIN**2 - far**2) / (2 * THIGH * SHIN))
    lean = math.acos((THIGH**2 + far**2 - SHIN**2) / (2 * THIGH * far))
    return math.atan2(ahead, down) + lean, -(math.pi - bend)


def gait(phase, stand, stride, rise, kick):
    """Ankle ahead of the hip, above the ground, and the pitch of the foot."""
    if phase < stand:
        s = phase / stand
        heel = max(0.0, (s - 0.6) / 0.4) ** 1.5
        return stride * (0.5 - s), 0.10 * heel, 0.28 * max(0.0, 1 - s * 4) - 0.85 * heel
    s = (phase - stand) / (1 - stand)
    ease = s * s * (3 - 2 * s)
    lifted = 0.10 * (1 - s) ** 2 + rise * math.sin(math.pi * s) ** 1.2 + kick * math.sin(math.pi * min(1, s * 1.6)) ** 2
    return stride * (ease - 0.5), lifted, -0.85 * (1 - ease) * (1 + kick) + 0.28 * ease


def stepping(phase, lean, stride, stand, rise, kick, sink, bounce, swing):
    wave = math.cos(2 * math.pi * phase)
    twist = 0.10 * wave
    drop = -sink + bounce * math.cos(4 * math.pi * (phase - stand / 2) + math.pi)
    turns = {
        "Hips": turn(UP, twist) @ turn(RIGHT, -lean * 0.35),
        "Spine": turn(RIGHT, -lean * 0.3) @ turn(UP, -twist * 0.8),
        "Spine1": turn(RIGHT, -lean * 0.35) @ turn(UP, -twist * 0.8),
        "Spine2": turn(UP, -twist * 0.5),
        "Neck": turn(RIGHT, lean * 0.45),
        "Head": turn(RIGHT, lean * 0.45) @ turn(UP, twist * 0.9),
    }
    for mark, sign, shift in (("Left", -1, 0.0), ("Right", 1, 0.5)):
        ahead, lifted, foot = gait((phase + shift) % 1, stand, stride, rise, kick)
        thigh, knee = reach(ahead, HIP_HEIGHT + drop - lifted)
        inwards = turn(AHEAD, sign * 0.072)
        level = -lean * 0.35
        turns[mark + "UpLeg"] = turn(RIGHT, thigh - level) @ inwards
        turns[mark + "Leg"] = turn(RIGHT, knee)
        turns[mark + "Foot"] = turn(RIGHT, foot - thigh - knee)
        turns[mark + "ToeBase"] = turn(RIGHT, max(0.0, -foot) * 0.6)
        arm = swing * wave * sign
        turns |= arms(mark, sign, arm, 0.35 + swing * 0.9)
    return turns, drop


def arms(mark, sign, ahead, bent):
    """Hanging from the shoulder, the elbow a little bent."""
    return {
        mark + "Arm": turn(RIGHT, ahead) @ turn(AHEAD, sign * 0.80),
        mark + "ForeArm": turn(AHEAD, sign * 0.05) @ turn(RIGHT, bent * 0.7) @ turn(UP, -sign * -bent * 0.25),
        mark + "Hand": turn(AHEAD, sign * -0.1),
    }


def breathing(phase):
    wave = math.sin(2 * math.pi * phase)
    turns = {
        "Spine1": turn(RIGHT, 0.010 * wave - 0.03),
        "Spine2": turn(RIGHT, 0.008 * wave),
        "Head": turn(UP, 0.06 * wave) @ turn(RIGHT, 0.02),
    }
    for mark, sign, ahead in (("Left", -1, 0.05), ("Right", 1, -0.05)):
        thigh, knee = reach(ahead, HIP_HEIGHT - 0.012)
        turns[mark + "UpLeg"] = turn(RIGHT, thigh) @ turn(AHEAD, sign * 0.035)
        turns[mark + "Leg"] = turn(RIGHT, knee)
        turns[mark + "Foot"] = turn(RIGHT, -thigh - knee)
        turns |= arms(mark, sign, 0.03 * wave, 0.3)
    return turns, -0.012


CLIPS = {
    "Idle": (90, breathing),
    "Walk": (18, lambda t: stepping(t, 0.10, 0.80, 0.44, 0.09, 0.05, 0.035, 0.020, 0.45)),
    "Run": (15, lambda t: stepping(t, 0.24, 0.92, 0.32, 0.13, 0.22, 0.060, 0.035, 0.75)),
}


def animate(rig):
    rig.animation_data_create()
    for name, (frames, at) in CLIPS.items():
        rig.animation_data.action = bpy.data.actions.new(name)
        for frame in range(frames + 1):
            turns, lift = at(frame / frames % 1)
            pose(rig, turns, lift, frame)
        track = rig.animation_data.nla_tracks.new()
        track.name = name
        track.strips.new(name, 0, rig.animation_data.action)
        track.mute = True
    rig.animation_data.action = None


def write_guardian():
    bpy.ops.wm.read_factory_settings(use_empty=True)
    bpy.context.scene.render.fps = 30
    animate(build_guardian())
    bpy.ops.export_scene.gltf(
        filepath=str(OUT / "guardian-soldier.glb"),
        export_format="GLB",
        export_image_format="JPEG",
        export_force_sampling=False,
        export_optimize_animation_size=True,
        export_yup=True,
    )


if __name__ == "__main__":
    OUT.mkdir(exist_ok=True)
    bpy.ops.wm.read_factory_settings(use_empty=True)
    write_body()
    write_guardian()
