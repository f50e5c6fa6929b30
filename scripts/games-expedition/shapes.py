"""Bodies as distances: how far each point in space lies outside a surface. Metres; x to the left, y up, z ahead."""

import numpy as np


def ball(p, at, radii):
    """An ellipsoid."""
    radii = np.broadcast_to(np.asarray(radii, np.float32), 3)
    q = p - np.asarray(at, np.float32)
    k0 = np.linalg.norm(q / radii, axis=-1)
    k1 = np.linalg.norm(q / (radii * radii), axis=-1)
    return k0 * (k0 - 1) / np.maximum(k1, 1e-6)


def limb(p, a, b, ra, rb):
    """A rod between two points that grows thicker or thinner."""
    a, b = np.asarray(a, np.float32), np.asarray(b, np.float32)
    ba = b - a
    h = np.clip((p - a) @ ba / (ba @ ba), 0, 1)
    return np.linalg.norm(p - a - h[..., None] * ba, axis=-1) - (ra + (rb - ra) * h)


def box(p, at, half, rounding=0.01, turn=0.0):
    """A box with soft edges, turned about the axis that leads ahead."""
    q = p - np.asarray(at, np.float32)
    if turn:
        c, s = np.cos(turn), np.sin(turn)
        q = np.stack([q[..., 0] * c + q[..., 1] * s, q[..., 1] * c - q[..., 0] * s, q[..., 2]], -1)
    q = np.abs(q) - (np.asarray(half, np.float32) - rounding)
    return np.linalg.norm(np.maximum(q, 0), axis=-1) + np.minimum(q.max(-1), 0) - rounding


def column(p, rows, power=2.3):
    """An upright trunk, told by its half width, half depth and middle at some heights."""
    rows = np.asarray(rows, np.float32)
    y = np.clip(p[..., 1], rows[0, 0], rows[-1, 0])
    wide, deep, ahead = (smooth_through(rows[:, 0], rows[:, i], y) for i in (1, 2, 3))
    q = (np.abs(p[..., 0] / wide) ** power + np.abs((p[..., 2] - ahead) / deep) ** power) ** (1 / power)
    side = (q - 1) * np.minimum(wide, deep)
    beyond = np.abs(p[..., 1] - y)
    return np.where(beyond > 0, np.hypot(np.maximum(side, 0), beyond), side)


def smooth_through(at, values, y):
    """A curve through some values without corners."""
    slopes = np.gradient(values, at)
    i = np.clip(np.searchsorted(at, y, side="right") - 1, 0, len(at) - 2)
    width = at[i + 1] - at[i]
    t = (y - at[i]) / width
    return (
        values[i] * (2 * t**3 - 3 * t**2 + 1)
        + values[i + 1] * (3 * t**2 - 2 * t**3)
        + width * (slopes[i] * (t**3 - 2 * t**2 + t) + slopes[i + 1] * (t**3 - t**2))
    )


def join(a, b, soft=0.02):
    """Both shapes as one, with a fillet where they meet."""
    h = np.maximum(soft - np.abs(a - b), 0) / soft
    return np.minimum(a, b) - h * h * soft / 4


def carve(a, b, soft=0.01):
    """The first shape without the second."""
    return -join(-a, b, soft)


def surface(shape, low, high, cell):
    """The surface of a shape as points and quads: one point in each cell that it crosses."""
    low, high = np.asarray(low, np.float32), np.asarray(high, np.float32)
    axes = [np.arange(a, b + cell, cell, dtype=np.float32) for a, b in zip(low, high)]
    field = np.stack(
        [shape(np.stack(np.meshgrid([x], axes[1], axes[2], indexing="ij"), -1))[0] for x in axes[0]]
    )
    inside = field < 0

    total = np.zeros([n - 1 for n in field.shape] + [3], np.float32)
    count = np.zeros([n - 1 for n in field.shape], np.float32)
    corners = [(i, j, k) for i in (0, 1) for j in (0, 1) for k in (0, 1)]

    def part(values, corner):
        return values[tuple(slice(c, n - 1 + c) for c, n in zip(corner, field.shape))]

    for a in corners:
        for axis in range(3):
            if a[axis]:
                continue
            b = tuple(c + (i == axis) for i, c in enumerate(a))
            va, vb = part(field, a), part(field, b)
            crosses = part(inside, a) != part(inside, b)
            t = np.where(crosses, va / np.where(crosses, va - vb, 1), 0)
            for i in range(3):
                total[..., i] += np.where(crosses, a[i] + (t if i == axis else 0), 0)
            count += crosses
    has = count > 0
    number = np.full(has.shape, -1)
    number[has] = np.arange(has.sum())
    points = low + (np.argwhere(has) + total[has] / count[has][:, None]) * cell

    quads = []
    for axis in range(3):
        u, v = (axis + 1) % 3, (axis + 2) % 3
        first = np.take(inside, range(field.shape[axis] - 1), axis)
        second = np.take(inside, range(1, field.shape[axis]), axis)
        for leaves, order in ((first & ~second, 1), (~first & second, -1)):
            at = np.argwhere(leaves)
            at = at[(at[:, u] > 0) & (at[:, v] > 0) & (at[:, u] < field.shape[u] - 1) & (at[:, v] < field.shape[v] - 1)]
            ring = []
            for du, dv in ((0, 0), (1, 0), (1, 1), (0, 1))[::order]:
                cellat = at.copy()
                cellat[:, u] -= 1 - du
                cellat[:, v] -= 1 - dv
                ring.append(number[tuple(cellat.T)])
            quads.append(np.stack(ring, 1))
    return points, np.concatenate(quads)


def slope(shape, p, step=0.002):
    """The direction in which the distance grows, of length 1."""
    directions = np.eye(3, dtype=np.float32) * step
    n = np.stack([shape(p + d) - shape(p - d) for d in directions], -1)
    return n / np.maximum(np.linalg.norm(n, axis=-1, keepdims=True), 1e-9)


def openness(shape, p, far=0.12):
    """How much of the sky a place on the surface sees, from 0 to 1: folds, armpits and sockets are dark."""
    n = slope(shape, p)
    hidden = sum((1 - np.clip(shape(p + n * h) / h, 0, 1)) / (i + 1.5) for i, h in enumerate(far * np.array([0.12, 0.3, 0.6, 1.0])))
    return np.clip(1 - hidden * 0.75, 0, 1)
