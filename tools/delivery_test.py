#!/usr/bin/env python3
"""Installs what is delivered into a bare system, and there starts both programs as a host would.

The system is a folder that programs are started in as if it were all there is, without /proc. Beside what is delivered it
holds the shared libraries of the package that a host installs for the agent, and of those that this one needs.

delivery_test.py FOLDER: the folder is that of the release build.
"""

import ctypes
import os
import re
import shutil
import signal
import struct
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


def get_packages(package, known):
    """With all that it depends on, as far as that is installed."""
    query = subprocess.run(["dpkg-query", "-W", "-f", "${Depends}", package], capture_output=True, text=True)
    if query.returncode == 0 and package not in known:
        known.add(package)
        for name in re.findall(r"(?:^|[,|]) *([a-z0-9.+-]+)", query.stdout):
            get_packages(name, known)
    return known


def install_libraries(root):
    files = subprocess.run(["dpkg", "-L", *get_packages("libcurl4", set())], capture_output=True, text=True, check=True)
    for file in filter(re.compile(r".*/(lib|ld-)[^/]*\.so[.0-9]*$").match, set(files.stdout.splitlines())):
        (root / file[1:]).parent.mkdir(parents=True, exist_ok=True)
        shutil.copy(file, root / file[1:])


# What hardened services may not call: systemd's groups @privileged and @resources.
FORBIDDEN = """
    acct adjtimex bpf capset chown chroot clock_adjtime clock_settime delete_module fanotify_init fanotify_mark fchown
    fchownat finit_module init_module ioperm iopl ioprio_set kexec_file_load kexec_load lchown mbind migrate_pages
    move_pages open_by_handle_at pivot_root quotactl reboot sched_setaffinity sched_setattr sched_setparam
    sched_setscheduler set_mempolicy setdomainname setfsuid setgroups sethostname setpriority setresuid setreuid
    setrlimit settimeofday setuid swapoff swapon vhangup
""".split()


def make_sandbox(*allowed):
    """A step for subprocess: what it starts is ended by the first forbidden call."""
    source = "#include <sys/syscall.h>\n" + "".join(f"number SYS_{name}\n" for name in FORBIDDEN if name not in allowed)
    numbers = subprocess.run(["c++", "-E", "-P", "-"], input=source, capture_output=True, text=True, check=True).stdout
    load, compare, answer, end, allow = 0x20, 0x15, 0x06, 0x80000000, 0x7fff0000
    steps = [(load, 0, 0, 0)]
    for number in re.findall(r"number\s+(\d+)", numbers):
        steps += (compare, 0, 1, int(number)), (answer, 0, 0, end)
    steps.append((answer, 0, 0, allow))
    code = b"".join(struct.pack("HBBI", *step) for step in steps)

    def enter():
        buffer = ctypes.create_string_buffer(code)
        filter = struct.pack("HP", len(steps), ctypes.addressof(buffer))
        prctl, no_new_privileges, seccomp, filtered = ctypes.CDLL(None).prctl, 38, 22, 2
        if prctl(no_new_privileges, 1, 0, 0, 0) or prctl(seccomp, filtered, filter, 0, 0):
            raise OSError("no sandbox")
    return enter


class Delivery(unittest.TestCase):
    @classmethod
    def setUpClass(cls):
        cls.scratch = Path(cls.enterClassContext(tempfile.TemporaryDirectory())).resolve()
        cls.folder = cls.scratch / "delivered"
        subprocess.run(["cmake", "--install", BUILD, "--prefix", cls.folder], stdout=subprocess.DEVNULL, check=True)
        install_libraries(cls.scratch)
        # Inside, paths are those of outside.
        inside = cls.scratch / cls.scratch.relative_to("/")
        inside.parent.mkdir(parents=True)
        inside.symlink_to("/")
        (cls.scratch / "dev/shm").mkdir(parents=True)
        cls.start = cls.scratch / "start"
        cls.start.write_text(f"""#!/bin/sh
exec unshare --map-root-user --mount sh -c 'mount --bind /dev/shm {cls.scratch}/dev/shm && exec chroot {cls.scratch} "$@"' sh "$@"
""")
        cls.start.chmod(0o755)

    def get_command(self, output="out.jpg"):
        (self.scratch / "in.pdf").write_text(PAGE)
        paths = (protect(self.scratch / name) for name in ("in.pdf", output))
        return [self.start, self.folder / "pagepreview", *paths]

    def make_thumbnail(self, *watcher):
        run = subprocess.run([*watcher, *self.get_command()], cwd="/", env={"PATH": os.environ["PATH"]},
                             capture_output=True, text=True)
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

    def test_says_that_its_resources_are_missing(self):
        program = shutil.copy(self.folder / "pagepreview", self.scratch)
        run = subprocess.run([self.start, program], capture_output=True, text=True)
        self.assertEqual(run.returncode, 1)
        self.assertIn("/Resources is missing", run.stdout)

    def test_leaves_a_whole_thumbnail_whenever_a_signal_ends_it(self):
        folder, trace = self.scratch / "ended", self.scratch / "calls"
        folder.mkdir()
        output = folder / "out.jpg"
        command = self.get_command(output)[1:]

        def run_over(old, *how):
            output.unlink(missing_ok=True)
            if old:
                output.write_bytes(old)
            subprocess.run(["strace", "-o", trace, *how, *command], capture_output=True)
            return {path.name: path.read_bytes() for path in folder.iterdir()}

        picture = run_over(b"")["out.jpg"]
        for old in b"", b"old" * 3000:
            run_over(old)
            calls = re.findall(r"^(\w+)\(", trace.read_text(), re.M)[:-1]
            if old:  # room that was given back in between, others might take
                changes = [call for call in calls if call in ("write", "ftruncate")]
                self.assertEqual(changes[-3:], ["write", "write", "ftruncate"])
            # The last of them write the picture.
            for i in range(len(calls) - 20, len(calls)):
                for name in "SIGTERM", "SIGKILL":
                    left = run_over(old, "-e", f"inject={calls[i]}:signal={name}:when={calls[:i + 1].count(calls[i])}")
                    shown = left.get("out.jpg", b"")
                    with self.subTest(call=calls[i], signal=name, old=old[:3], shown=shown[:3]):
                        self.assertLessEqual(set(left), {"out.jpg"})
                        if name == "SIGTERM":
                            self.assertIn(left, ({"out.jpg": old} if old else {}, {"out.jpg": picture}))
                        elif old:  # more may follow, which viewers pass over
                            self.assertTrue(shown.startswith((old, picture)))
                        else:
                            self.assertIn(shown, (b"", picture))

    @unittest.skipIf(os.geteuid(), "only root can act for other users")
    def test_leaves_files_to_their_owners(self):
        self.scratch.chmod(0o755)
        nobody = 65534
        for name, folder_mode, owner, user in (("sticky", 0o1777, 0, nobody), ("closed", 0o755, 0, nobody),
                                               ("own", 0o755, nobody, 0)):
            with self.subTest(name):
                output = self.scratch / name / "out.jpg"
                output.parent.mkdir()
                output.parent.chmod(folder_mode)
                output.write_text("old")
                output.chmod(0o666)
                os.chown(output, owner, owner)
                run = subprocess.run(self.get_command(output)[1:], user=user, group=user, extra_groups=[],
                                     stdout=subprocess.DEVNULL)
                self.assertEqual(run.returncode, 0)
                self.assertTrue(output.read_bytes().endswith(b"\xff\xd9"))
                self.assertEqual((output.stat().st_uid, output.stat().st_mode & 0o7777), (owner, 0o666))
                self.assertEqual(os.listdir(output.parent), ["out.jpg"])

    def test_paints_in_a_sandbox(self):
        sandbox = make_sandbox()
        self.assertEqual(subprocess.run(["nice", "true"], preexec_fn=sandbox).returncode, -signal.SIGSYS)
        command = self.get_command("sandbox.jpg")[1:]
        for _ in "new", "old":
            run = subprocess.run(command, preexec_fn=sandbox, capture_output=True, text=True)
            self.assertEqual((run.returncode, run.stdout), (0, "Processing in.pdf\n"))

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

    def relay_events(self, agent, **options):
        test = [sys.executable, Path(__file__).parent / "analytics-agent/agent_test.py", BUILD, "-k", "test_delivers"]
        environment = {**os.environ, "AGENT": str(agent), "TMPDIR": str(self.scratch)}
        subprocess.run(test, env=environment, check=True, **options)

    def test_relays_events(self):
        agent = self.scratch / "agent"
        agent.write_text(f"#!/bin/sh\nexec {self.start} {self.folder}/analytics-agent\n")
        agent.chmod(0o755)
        self.relay_events(agent)

    def test_relays_events_in_a_sandbox(self):
        # For root, SQLite gives new files the owner of its first one.
        self.relay_events(self.folder / "analytics-agent", preexec_fn=make_sandbox("fchown"))


if __name__ == "__main__":
    unittest.main()
