#!/usr/bin/env python3
"""Installs what is delivered into a temporary folder, and there starts both programs as a host would.

delivery_test.py FOLDER: the folder is that of the release build.
"""

import os
import subprocess
import sys
import tempfile
import unittest
from pathlib import Path

BUILD = Path(sys.argv.pop(1)).resolve()

# Black text in a font that only Resources has, above a field of process cyan. The reader rebuilds the cross-reference.
CONTENT = "BT /F 60 Tf 10 74 Td (HIT) Tj ET 1 0 0 0 k 0 0 128 64 re f"
PAGE = f"""%PDF-1.4
1 0 obj << /Type /Catalog /Pages 2 0 R >> endobj
2 0 obj << /Type /Pages /Kids [3 0 R] /Count 1 >> endobj
3 0 obj << /Type /Page /Parent 2 0 R /MediaBox [0 0 128 128] /Contents 4 0 R
  /Resources << /Font << /F << /Type /Font /Subtype /Type1 /BaseFont /Helvetica-Bold >> >> >> >> endobj
4 0 obj << /Length {len(CONTENT)} >> stream
{CONTENT}
endstream endobj
trailer << /Root 1 0 R /Size 5 >>
%%EOF
"""


def protect(path):
    """A path as the host hands it over; see foundation/text/GProtectedText.h."""
    return bytes(((byte ^ 90) + 47) % 256 for byte in os.fsencode(path)).hex()


class Delivery(unittest.TestCase):
    @classmethod
    def setUpClass(cls):
        cls.scratch = Path(cls.enterClassContext(tempfile.TemporaryDirectory()))
        cls.folder = cls.scratch / "delivered"
        subprocess.run(["cmake", "--install", BUILD, "--prefix", cls.folder], stdout=subprocess.DEVNULL, check=True)

    def get_command(self):
        (self.scratch / "in.pdf").write_text(PAGE)
        return [self.folder / "pagepreview", *(protect(self.scratch / name) for name in ("in.pdf", "out.jpg"))]

    def make_thumbnail(self, *watcher):
        run = subprocess.run([*watcher, *self.get_command()], cwd="/", capture_output=True, text=True)
        self.assertEqual((run.returncode, run.stdout), (0, "Processing in.pdf\n"))

    def test_holds_the_programs_and_their_resources_as_real_files(self):
        self.assertEqual(sorted(os.listdir(self.folder)), ["Resources", "analytics-agent", "pagepreview"])
        self.assertEqual([p for p in self.folder.rglob("*") if p.is_symlink() or p.name.startswith(".")], [])

    def test_paints_with_its_own_fonts_and_profiles(self):
        self.make_thumbnail()
        pixels = subprocess.run(["djpeg", self.scratch / "out.jpg"], capture_output=True, check=True).stdout
        self.assertTrue(pixels.startswith(b"P6\n128 128\n"))
        pixels = pixels[-128 * 128 * 3:]
        at = lambda x, y: tuple(pixels[(y * 128 + x) * 3:][:3])
        self.assertLess(max(at(18, 16)), 40, "the stem of the H")
        self.assertGreater(min(at(31, 16)), 215, "between its stems")
        red, green, blue = at(64, 96)
        self.assertTrue(red < 80 and 130 < green < 210 and blue > 190, f"printed cyan, not {red, green, blue}")

    def test_paints_for_a_host_that_no_longer_listens(self):
        (self.scratch / "out.jpg").unlink(missing_ok=True)
        listener, output = os.pipe()
        os.close(listener)
        run = subprocess.run(self.get_command(), stdout=output)
        os.close(output)
        self.assertEqual(run.returncode, 0)
        self.assertTrue((self.scratch / "out.jpg").exists())

    def test_opens_one_font_and_nothing_of_the_build(self):
        self.make_thumbnail("strace", "-e", "trace=%file", "-o", self.scratch / "calls")
        calls = (self.scratch / "calls").read_text().splitlines()
        self.assertEqual([call for call in calls if str(BUILD.parent.parent) in call], [])
        fonts = {call.split('"')[1] for call in calls if "/Resources/Fonts/" in call or "/Resources/CMaps/" in call}
        self.assertEqual(len(fonts), 1, "the font cache doesn't hold")

    def test_the_thumbnail_carries_neither_metadata_nor_signing(self):
        names = subprocess.run(["nm", self.folder / "pagepreview"], capture_output=True, text=True, check=True).stdout.split()
        self.assertIn("FT_Load_Glyph", names)
        self.assertEqual([name for name in names if name.startswith(("xmp_", "PKCS7_"))], [])

    def test_relays_events(self):
        test = [sys.executable, Path(__file__).parent / "analytics-agent/agent_test.py", BUILD, "-k", "test_delivers"]
        subprocess.run(test, env={**os.environ, "AGENT": self.folder / "analytics-agent"}, check=True)


if __name__ == "__main__":
    unittest.main()
