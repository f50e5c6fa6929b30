"""Paints the three grounds of the expedition, each five metres of it as colour and as relief, without a seam:
blender -b -P scripts/games-expedition/make-grounds.py (apt-get install blender python3-numpy)."""

from pathlib import Path

import bpy
import numpy as np

OUT = Path(__file__).parent.parent.parent / "src/games/expedition/assets"
SIZE = 1024
random = np.random.default_rng(1961)


def noise(low, high, steep=1.6):
    """Random hills that repeat at the edge, between so many and so many waves across."""
    waves = np.fft.fftfreq(SIZE) * SIZE
    f = np.maximum(np.hypot(*np.meshgrid(waves, waves)), 1)
    keep = f**-steep * (f >= low) * (f <= high)
    field = np.fft.ifft2(np.fft.fft2(random.standard_normal((SIZE, SIZE))) * keep).real
    return field / field.std()


def between(value, low, high):
    t = np.clip((value - low) / (high - low), 0, 1)
    return t * t * (3 - 2 * t)


def mix(a, b, share):
    return a + (np.asarray(b) - a) * share[..., None]


def scatter(count, least, most, flat=0.5, slim=1.0):
    """Stones or leaves lying about: their height, and for each place a number of the thing that lies there."""
    height = np.zeros((SIZE, SIZE))
    tone = np.zeros((SIZE, SIZE))
    for _ in range(count):
        r = least * (most / least) ** (random.random() ** 2.2)
        reach = int(r * 1.3) + 2
        at = random.integers(0, SIZE, 2)
        y, x = np.mgrid[-reach : reach + 1, -reach : reach + 1]
        turn = random.random() * np.pi
        u = (x * np.cos(turn) + y * np.sin(turn)) / r
        v = (y * np.cos(turn) - x * np.sin(turn)) / (r * slim * (0.65 + 0.35 * random.random()))
        angle = np.arctan2(v, u)
        edge = 1 + 0.10 * np.sin(3 * angle + random.random() * 6) + 0.06 * np.sin(5 * angle + random.random() * 6)
        dome = np.clip(1 - (np.hypot(u, v) / edge) ** 2.6, 0, 1) ** flat * r
        rows, columns = np.ix_((at[0] + y[:, 0]) % SIZE, (at[1] + x[0]) % SIZE)
        wins = dome > height[rows, columns]
        height[rows, columns] = np.where(wins, dome, height[rows, columns])
        tone[rows, columns] = np.where(wins, 0.05 + 0.95 * random.random(), tone[rows, columns])
    return height, tone


def relief(height, strength):
    """The slopes of a height as colours, green upwards."""
    dx = (np.roll(height, -1, 1) - np.roll(height, 1, 1)) * strength
    dy = (np.roll(height, -1, 0) - np.roll(height, 1, 0)) * strength
    n = np.dstack([-dx, -dy, np.ones_like(dx)])
    return n / np.linalg.norm(n, axis=-1, keepdims=True) * 0.5 + 0.5


def save(name, pixels, quality):
    size = len(pixels)
    picture = bpy.data.images.new(name, size, size)
    picture.colorspace_settings.name = "Raw" if name.endswith("relief") else "sRGB"
    picture.pixels = np.dstack([np.clip(pixels, 0, 1), np.ones((size, size))]).astype(np.float32).ravel()
    picture.file_format = "WEBP"
    picture.save(filepath=str(OUT / f"{name}.webp"), quality=quality)


def paint(name, colour, height, strength):
    # What lies lower than its surroundings gets less light.
    soft = np.fft.ifft2(np.fft.fft2(height) * np.exp(-((np.hypot(*np.meshgrid(*[np.fft.fftfreq(SIZE) * SIZE] * 2)) / 28) ** 2))).real
    hollow = np.clip((height - soft) * strength * 0.35, -0.30, 0.16)
    save(name, colour * (1 + hollow[..., None]), 74)
    slopes = relief(height, strength).reshape(SIZE // 2, 2, SIZE // 2, 2, 3).mean((1, 3))
    save(f"{name}-relief", slopes, 78)


def meadow():
    """Red earth with low grass, leaves and stones."""
    earth = noise(2, 300, 1.3)
    colour = mix(np.full((SIZE, SIZE, 3), (0.47, 0.37, 0.27)), (0.60, 0.48, 0.34), between(earth, -1, 2))
    green = between(noise(3, 60, 1.2) + 0.35 * noise(60, 400, 0.4), -0.5, 0.7)
    blades = noise(90, 420, 0.2)
    grass = mix(np.full((SIZE, SIZE, 3), (0.36, 0.40, 0.21)), (0.62, 0.62, 0.36), between(blades, -0.8, 1.8))
    colour = colour + (grass - colour) * green[..., None]
    height = 2.2 * earth + green * (2 + 2.6 * blades)
    leaves, kind = scatter(900, 5, 15, 0.15, 0.45)
    colour = mix(colour, (0.52, 0.38, 0.20), between(leaves, 0, 2) * 0.75 * (kind > 0.45))
    colour = mix(colour, (0.66, 0.53, 0.30), between(leaves, 0, 2) * 0.75 * (kind <= 0.45) * (kind > 0))
    stones, tone = scatter(520, 3, 22)
    grey = (0.50 + 0.20 * tone + 0.03 * noise(60, 400, 0.3))[..., None] * np.array((1, 0.96, 0.89))
    lies = between(stones, 0.5, 3)[..., None]
    colour = colour * (1 - lies) + grey * lies
    paint("meadow", colour, height + 0.12 * leaves + 0.8 * stones, 0.16)


def path():
    """The trodden trail: packed earth, gravel and some leaves."""
    earth = noise(2, 400, 1.2)
    colour = mix(np.full((SIZE, SIZE, 3), (0.55, 0.41, 0.29)), (0.74, 0.58, 0.42), between(earth, -1.6, 1.8))
    damp = between(noise(2, 12, 1.0), 0.5, 1.8)
    colour = colour * (1 - 0.20 * damp[..., None])
    gravel, tone = scatter(5200, 2, 9)
    grey = (0.52 + 0.24 * tone)[..., None] * np.array((1, 0.93, 0.83))
    lies = between(gravel, 0.3, 1.6)[..., None] * 0.85
    colour = colour * (1 - lies) + grey * lies
    leaves, kind = scatter(240, 6, 16, 0.15, 0.42)
    colour = mix(colour, (0.50, 0.35, 0.18), between(leaves, 0, 2) * 0.8 * (kind > 0))
    paint("path", colour * (1 + 0.03 * noise(120, 500, 0.1)[..., None]), 2.4 * earth + 0.9 * gravel + 0.12 * leaves, 0.15)


def granite():
    """The town's rock: grains, cracks, lichen and where the rain runs down."""
    grains = noise(100, 500, 0.1)
    broad = noise(5, 90, 1.0)
    colour = mix(np.full((SIZE, SIZE, 3), (0.62, 0.60, 0.565)), (0.71, 0.685, 0.64), between(broad, -1.8, 1.8))
    colour = colour * (1 + 0.075 * grains[..., None])
    colour = mix(colour, (0.25, 0.24, 0.24), between(noise(120, 480, 0.2), 2.0, 2.5) * 0.8)
    cracks = np.minimum(np.abs(noise(3, 50, 1.5)), np.abs(noise(4, 60, 1.5)) + 0.02)
    crack = 1 - between(cracks, 0.0, 0.035)
    colour = mix(colour, (0.27, 0.25, 0.23), crack * 0.75)
    lichen = between(noise(5, 200, 1.1), 1.5, 1.9)
    colour = mix(colour, (0.62, 0.64, 0.50), lichen * 0.55)
    colour = mix(colour, (0.33, 0.32, 0.31), between(noise(4, 160, 1.15), 1.5, 2.2) * 0.35)
    paint("granite", colour, 2.2 * broad + 0.7 * grains - 7 * crack + 0.8 * lichen, 0.16)


meadow()
path()
granite()
