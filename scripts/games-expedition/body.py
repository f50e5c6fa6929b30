"""The people of the expedition: one body, and what the guardian wears over it."""

import numpy as np

from shapes import ball, box, carve, column, join, limb

JOINTS = {
    "hips": (0, 1.0, 0),
    "chest": (0, 1.4, 0.01),
    "head": (0, 1.685, 0.005),
    "lthigh": (0.095, 0.94, 0),
    "lshin": (0.132, 0.515, 0.012),
    "lfoot": (0.165, 0.09, -0.02),
    "larm": (0.185, 1.495, -0.012),
    "lforearm": (0.43, 1.345, -0.022),
    "lhand": (0.622, 1.18, 0.005),
    "leye": (0.0325, 1.732, 0.0765),
}
JOINTS |= {"r" + name[1:]: (-x, y, z) for name, (x, y, z) in list(JOINTS.items()) if name[0] == "l"}

TORSO = [
    # height, half width, half depth, middle
    (0.86, 0.130, 0.092, -0.005),
    (0.93, 0.158, 0.112, -0.010),
    (1.00, 0.160, 0.110, -0.008),
    (1.08, 0.150, 0.102, 0.000),
    (1.16, 0.147, 0.099, 0.006),
    (1.26, 0.158, 0.106, 0.008),
    (1.36, 0.170, 0.112, 0.006),
    (1.44, 0.172, 0.104, -0.002),
    (1.50, 0.140, 0.082, -0.014),
    (1.55, 0.085, 0.064, -0.016),
]


def head(p):
    x = np.abs(p[..., 0])
    q = np.stack([x, p[..., 1], p[..., 2]], -1)
    d = ball(q, (0, 1.762, -0.012), (0.076, 0.090, 0.096))
    d = join(d, ball(q, (0, 1.715, 0.028), (0.064, 0.084, 0.066)), 0.03)
    d = join(d, limb(q, (0.046, 1.682, 0.012), (0.010, 1.636, 0.068), 0.020, 0.019), 0.035)  # jaw and chin
    d = join(d, ball(q, (0.043, 1.706, 0.060), (0.024, 0.020, 0.022)), 0.025)  # cheek
    d = join(d, ball(q, (0.026, 1.757, 0.078), (0.030, 0.009, 0.013)), 0.014)  # brow
    d = carve(d, ball(q, (0.0325, 1.731, 0.103), (0.019, 0.0115, 0.017)), 0.014)  # socket
    d = join(d, ball(q, (0.0325, 1.7425, 0.0795), (0.0185, 0.0065, 0.0150)), 0.004)  # upper lid
    d = join(d, ball(q, (0.0325, 1.7215, 0.0785), (0.0170, 0.0058, 0.0140)), 0.004)  # lower lid
    d = join(d, limb(q, (0, 1.742, 0.088), (0, 1.702, 0.107), 0.0085, 0.0125), 0.010)  # nose
    d = join(d, ball(q, (0.0135, 1.698, 0.098), (0.0095, 0.0080, 0.0095)), 0.006)
    d = join(d, limb(q, (0.004, 1.6730, 0.0905), (0.0250, 1.6660, 0.0780), 0.0078, 0.0042), 0.006)  # lips
    d = join(d, limb(q, (0, 1.6590, 0.0900), (0.0220, 1.6640, 0.0770), 0.0086, 0.0045), 0.004)
    d = join(d, ball(q, (0.077, 1.722, -0.006), (0.0085, 0.030, 0.0165)), 0.006)  # ear
    return carve(d, ball(q, (0.086, 1.724, 0.001), (0.005, 0.018, 0.008)), 0.006)


def hand(q, wrist):
    """Half closed, as it hangs and as it holds. Seen along the arm: `out` leads to the fingers."""
    wrist = np.asarray(wrist, np.float32)
    q = wrist + (q - wrist) / 1.13
    out = np.array((0.70, -0.71, 0.08), np.float32)
    out /= np.linalg.norm(out)
    ahead = np.array((0.0, 0.1, 1.0), np.float32)
    ahead -= out * (ahead @ out)
    ahead /= np.linalg.norm(ahead)
    palm = np.cross(ahead, out)  # towards the body
    if palm[0] > 0:
        palm = -palm

    def at(along, across, towards=0.0):
        return wrist + out * along + ahead * across + palm * towards

    d = limb(q, at(0.0, 0), at(0.045, 0.002), 0.024, 0.026)
    for i in range(4):
        across = 0.030 - 0.020 * i
        length = (0.040, 0.045, 0.042, 0.034)[i]
        knuckle = at(0.085, across)
        middle = at(0.085 + length * 0.85, across * 0.95, 0.014)
        tip = at(0.085 + length * 0.85, across * 0.9, 0.014 + length * 0.75)
        d = join(d, limb(q, at(0.03, across * 0.7), knuckle, 0.0125, 0.0115), 0.016)
        d = join(d, limb(q, knuckle, middle, 0.0108, 0.0098), 0.004)
        d = join(d, limb(q, middle, tip, 0.0098, 0.0088), 0.004)
    thumb = at(0.060, 0.046, 0.014)
    d = join(d, limb(q, at(0.018, 0.022, 0.008), thumb, 0.0135, 0.0115), 0.012)
    return join(d, limb(q, thumb, at(0.092, 0.040, 0.030), 0.0112, 0.0092), 0.004) * 1.13


def arm(q, sleeve):
    """A bare arm in a sleeve that ends at this distance from the middle."""
    shoulder, elbow, wrist = (np.array(JOINTS[name], np.float32) for name in ("larm", "lforearm", "lhand"))
    d = limb(q, shoulder, elbow, 0.050, 0.038)
    d = join(d, limb(q, elbow, wrist, 0.037, 0.025), 0.02)
    d = join(d, limb(q, elbow * 0.9 + wrist * 0.1, elbow * 0.55 + wrist * 0.45, 0.041, 0.034), 0.03)
    d = join(d, hand(q, wrist), 0.02)
    cloth = limb(q, shoulder, elbow, 0.062, 0.053)
    if sleeve > elbow[0]:
        cloth = join(cloth, limb(q, elbow, wrist, 0.051, 0.037), 0.02)
        cloth = cloth - 0.0025 * np.sin(q[..., 0] * 95 + q[..., 2] * 30)
    cloth = np.maximum(cloth, q[..., 0] - sleeve)
    return join(d, cloth, 0.003)


def leg(q):
    hip, knee, ankle = (np.array(JOINTS[name], np.float32) for name in ("lthigh", "lshin", "lfoot"))
    d = limb(q, hip + (0.004, -0.02, -0.002), knee, 0.096, 0.062)
    d = join(d, limb(q, knee, ankle + (0, 0.08, 0.005), 0.062, 0.056), 0.03)
    d = join(d, ball(q, knee * 0.7 + ankle * 0.3 + (0, 0, -0.018), (0.052, 0.11, 0.054)), 0.04)
    # Cloth lies in folds over the boots and behind the knees.
    low = np.clip((0.36 - q[..., 1]) / 0.2, 0, 1)
    d = d - 0.004 * low * np.sin(q[..., 1] * 105 + 9 * q[..., 0])
    d = np.maximum(d, 0.158 - q[..., 1])
    boot = limb(q, ankle + (0, 0.10, 0.0), ankle + (0, -0.015, 0.006), 0.050, 0.046)
    boot = join(boot, limb(q, ankle + (0.004, -0.040, -0.028), ankle + (0.020, -0.048, 0.135), 0.046, 0.040), 0.03)
    sole = limb(q, ankle + (0.004, -0.075, -0.030), ankle + (0.022, -0.075, 0.140), 0.051, 0.047)
    sole = np.maximum(sole, q[..., 1] - 0.028)
    return join(d, np.maximum(join(boot, sole, 0.004), 0.001 - q[..., 1]), 0.006)


def trunk(q):
    d = column(q, TORSO)
    d = join(d, limb(q, (0.05, 1.515, -0.020), (0.172, 1.490, -0.012), 0.045, 0.062), 0.05)  # shoulder
    d = join(d, limb(q, (0.02, 1.585, -0.032), (0.130, 1.525, -0.026), 0.030, 0.028), 0.05)  # nape
    d = join(d, ball(q, (0.078, 1.395, 0.072), (0.080, 0.062, 0.040)), 0.05)  # breast
    return join(d, ball(q, (0.085, 1.42, -0.075), (0.075, 0.085, 0.036)), 0.05)  # shoulder blade


def person(p, sleeve=0.34):
    """Somebody in shirt, trousers and boots."""
    q = np.stack([np.abs(p[..., 0]), p[..., 1], p[..., 2]], -1)
    # The shirt hangs loose over the belt.
    shirt = np.maximum(trunk(q) - 0.007 * np.clip((1.3 - q[..., 1]) / 0.25, 0, 1), 1.036 - q[..., 1])
    seat = join(column(q, TORSO[:5]), ball(q, (0.075, 0.945, -0.070), (0.080, 0.078, 0.052)), 0.05)
    d = join(join(seat, leg(q), 0.03), shirt, 0.003)
    d = join(d, arm(q, sleeve), 0.035)
    neck = limb(p, (0, 1.50, -0.022), (0, 1.665, -0.006), 0.060, 0.053)
    collar = np.maximum(limb(p, (0, 1.50, -0.018), (0, 1.60, -0.010), 0.080, 0.064), p[..., 1] - 1.574)
    d = join(join(d, collar, 0.01), neck, 0.006)
    return join(d, head(p), 0.02)


def cropped_hair(p):
    """Short hair stands a little off the skull."""
    d = ball(p, (0, 1.764, -0.014), (0.0815, 0.0945, 0.1015))
    front = np.maximum(1.797 - p[..., 1], 0) * (p[..., 2] > -0.027) + np.maximum(1.735 - p[..., 1], 0)
    return np.maximum(d, front)


def villager(p):
    return join(person(p), cropped_hair(p), 0.004)


def vest(p):
    q = np.stack([np.abs(p[..., 0]), p[..., 1], p[..., 2]], -1)
    d = trunk(q) - 0.020
    # Cut away below, above and at the arms; the straps go on over the shoulders.
    d = np.maximum(d, np.maximum(1.125 - q[..., 1], q[..., 0] - 0.158))
    d = np.maximum(d, q[..., 1] - np.where(q[..., 0] > 0.055, 1.675, 1.475))
    for x in (0.0, 0.092):
        d = join(d, box(q, (x, 1.205, 0.142), (0.041, 0.062, 0.022), 0.012), 0.004)
        d = join(d, box(q, (x, 1.247, 0.146), (0.043, 0.022, 0.023), 0.010), 0.003)
    return join(d, box(q, (0.06, 1.36, 0.138), (0.045, 0.035, 0.014), 0.010), 0.004)


def belt(p):
    q = np.stack([np.abs(p[..., 0]), p[..., 1], p[..., 2]], -1)
    d = np.maximum(column(q, TORSO) - 0.018, np.abs(q[..., 1] - 1.055) - 0.024)
    d = join(d, box(q, (0.165, 1.02, 0.02), (0.026, 0.065, 0.048), 0.014), 0.004)
    return join(d, box(p, (0, 1.055, 0.118), (0.032, 0.022, 0.008), 0.006), 0.002)


def pack(p):
    q = np.stack([np.abs(p[..., 0]), p[..., 1], p[..., 2]], -1)
    d = box(q, (0, 1.315, -0.205), (0.145, 0.175, 0.075), 0.045)
    d = join(d, box(q, (0, 1.455, -0.212), (0.150, 0.050, 0.086), 0.032), 0.004)  # flap
    d = join(d, box(q, (0, 1.265, -0.288), (0.098, 0.085, 0.030), 0.022), 0.006)  # front pocket
    d = join(d, box(q, (0.158, 1.25, -0.20), (0.028, 0.085, 0.050), 0.020), 0.006)  # side pockets
    return join(d, box(q, (0.055, 1.37, -0.292), (0.011, 0.085, 0.008), 0.003), 0.002)  # straps


def bedroll(p):
    roll = limb(p, (-0.165, 1.558, -0.205), (0.165, 1.558, -0.205), 0.054, 0.054)
    roll = np.maximum(roll, np.abs(p[..., 0]) - 0.175)
    turns = np.abs(np.abs(p[..., 0]) - 0.10) - 0.010
    strap = np.maximum(limb(p, (-0.165, 1.558, -0.205), (0.165, 1.558, -0.205), 0.059, 0.059), turns)
    return join(roll, strap, 0.002)


def hat(p):
    """A soft hat with a brim that hangs a little at the sides."""
    q = p - np.array((0, 1.787, -0.012), np.float32)
    far = np.hypot(q[..., 0], q[..., 2] * 0.92)
    dip = -0.35 * np.abs(q[..., 0]) * far + 0.012 * np.sin(2.2 + 3 * np.arctan2(q[..., 2], q[..., 0])) * far / 0.15
    brim = np.maximum(np.abs(q[..., 1] - dip) - 0.0045, far - 0.158) * 0.85
    crown = column(q + (0, 0.01, 0), [(0, 0.0895, 0.108, 0), (0.05, 0.087, 0.105, 0), (0.085, 0.080, 0.098, 0), (0.100, 0.060, 0.078, 0)], 2.1)
    crown = np.maximum(crown, -0.004 - q[..., 1])
    band = np.maximum(column(q + (0, 0.01, 0), [(0, 0.0925, 0.111, 0), (0.05, 0.0915, 0.110, 0)], 2.1), np.abs(q[..., 1] - 0.018) - 0.011)
    return join(join(brim, crown, 0.008), band, 0.002)


def scarf(p):
    q = p - np.array((0, 1.562, -0.012), np.float32)
    around = np.hypot(np.hypot(q[..., 0], q[..., 2] * 0.95) - 0.072, (q[..., 1] + 0.25 * q[..., 2]) * 0.72) - 0.020
    around = around + 0.003 * np.sin(7 * np.arctan2(q[..., 2], q[..., 0]) + 60 * q[..., 1])
    return join(around, limb(q, (0, -0.03, 0.085), (0.012, -0.10, 0.115), 0.022, 0.006), 0.02)
