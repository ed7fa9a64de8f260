#!/usr/bin/env python3
"""Runs analytics-agent between a host that posts messages and an https service that counts what arrives.

agent_test.py FOLDER: the folder holds analytics-agent and post-messages. The variable AGENT may name another agent.
"""

import collections
import fcntl
import glob
import gzip
import http.server
import json
import os
import random
import resource
import signal
import ssl
import subprocess
import sys
import tempfile
import threading
import time
import unittest

PROGRAMS = sys.argv.pop(1)
AGENT = os.environ.get("AGENT", PROGRAMS + "/analytics-agent")
CONFIGURE, START, STOP, PRIVACY, EVENT, PROPERTY, QUIT = range(10000, 10007)


class Service:
    """Confirms batches on a port of its own; the answer to a key that it knows adds no events."""

    def __init__(self, certificate, port=0):
        self.status, self.delay, self.refused, self.most = 200, 0, "", 1 << 30
        self.keys, self.batches = collections.Counter(), []
        service = self

        class Handler(http.server.BaseHTTPRequestHandler):
            def do_POST(self):
                if "Expect" in self.headers:  # some proxies take no announcements
                    return self.send_error(417)
                length = int(self.headers["Content-Length"])
                if length > 100_000:  # and some hang up without a word
                    return None
                if length > service.most:  # answers before it reads
                    self.send_error(413)
                    return self.rfile.read(length)  # else the answer may get lost
                body = json.loads(gzip.decompress(self.rfile.read(length)).decode())
                status = service.take(self.headers["Idempotency-Key"], body)
                time.sleep(service.delay)
                self.send_response(status)
                self.send_header("Content-Length", "0")
                self.end_headers()

            def log_message(self, *args):
                pass

        self.server = http.server.ThreadingHTTPServer(("127.0.0.1", port), Handler)
        self.server.handle_error = lambda *args: None
        context = ssl.SSLContext(ssl.PROTOCOL_TLS_SERVER)
        context.load_cert_chain(certificate)
        self.server.socket = context.wrap_socket(self.server.socket, server_side=True, do_handshake_on_connect=False)
        self.port = self.server.server_address[1]
        threading.Thread(target=self.server.serve_forever, args=(0.02,), daemon=True).start()

    def take(self, key, body):
        if any(event["name"] == self.refused for event in body["events"]):
            return 400
        if self.status == 200 and not self.keys[key]:
            self.batches.append(body)
        if self.status == 200:
            self.keys[key] += 1
        return self.status

    def events(self):
        return [event for batch in self.batches for event in batch["events"]]

    def names(self):
        return sorted(event["name"] for event in self.events())

    def close(self):
        self.server.shutdown()
        self.server.server_close()


class AgentTest(unittest.TestCase):
    @classmethod
    def setUpClass(cls):
        cls.scratch = tempfile.TemporaryDirectory()
        cls.certificate = cls.scratch.name + "/certificate.pem"
        subprocess.run(
            ["openssl", "req", "-x509", "-newkey", "ec", "-pkeyopt", "ec_paramgen_curve:P-256", "-nodes", "-days", "2",
             "-subj", "/CN=test", "-addext", "subjectAltName=IP:127.0.0.1", "-keyout", cls.certificate,
             "-out", cls.certificate + ".crt"], check=True, capture_output=True)
        with open(cls.certificate, "a") as both, open(cls.certificate + ".crt") as certificate:
            both.write(certificate.read())

    @classmethod
    def tearDownClass(cls):
        cls.scratch.cleanup()

    def setUp(self):
        self.folder = tempfile.TemporaryDirectory(dir=self.scratch.name)
        self.storage = self.folder.name + "/new/storage"
        self.service = Service(self.certificate)
        self.url = f"https://127.0.0.1:{self.service.port}/events"
        self.agents = []

    def tearDown(self):
        for agent in self.agents:
            agent.kill()
            agent.wait()
        self.service.close()
        self.folder.cleanup()

    def start_agent(self, certificate=None, **options):
        environment = dict(os.environ, SSL_CERT_FILE=certificate or self.certificate, no_proxy="127.0.0.1")
        agent = subprocess.Popen([AGENT], env=environment, **options)
        self.agents.append(agent)
        return agent

    def post(self, agent, *messages):
        lines = "".join(f"{message[0]} {message[1]}\n" if isinstance(message, tuple) else f"{message}\n"
                        for message in messages)
        return subprocess.run([PROGRAMS + "/post-messages", str(agent.pid)], input=lines.encode(errors="surrogatepass"),
                              check=True)

    def opening(self, privacy=2):
        values = ["1.0", "77", "product", self.url, self.storage, "Pro", "en"]
        block = "".join(f'"{key}" "{value}"\r' for key, value in enumerate(values))
        return (CONFIGURE, f"#BEGINDICT\r{block}#ENDDICT\r"), (PRIVACY, privacy), START

    def assert_ends_well(self, agent):
        self.assertEqual(agent.wait(30), 0)
        self.assertEqual(glob.glob(f"/dev/shm/TesSh?P{agent.pid}MQ*"), [])

    def wait_for(self, condition):
        end = time.monotonic() + 20
        while not condition():
            self.assertLess(time.monotonic(), end)
            time.sleep(0.02)

    def run_session(self, *messages, privacy=2, certificate=None):
        agent = self.start_agent(certificate)
        self.post(agent, *self.opening(privacy), *messages, QUIT)
        self.assert_ends_well(agent)

    def test_delivers_what_the_user_allows(self):
        messages = (PROPERTY, '"4" "blue"'), (EVENT, '"menu" "open \\"é\\""'), (PROPERTY, '"5" "late"')
        for privacy, properties in ((2, [{"4": "blue"}]), (1, [{}]), (0, []), (3, [])):
            with self.subTest(privacy=privacy):
                self.service.batches.clear()
                self.run_session(*messages, privacy=privacy)
                events = self.service.events()
                self.assertEqual([event["properties"] for event in events], properties)
                for event in events:
                    self.assertEqual((event["category"], event["name"]), ("menu", 'open "é"'))
                    self.assertEqual(self.service.batches[0]["product"]["version"], "1.0")

    def test_sends_sound_text_only(self):
        """A service may refuse a batch for one broken character, and would then never get another."""
        self.run_session((PROPERTY, '"1" "\udc00\ud83d"'), (EVENT, '"한글" "half \ud83d"'))
        self.assertEqual([(event["category"], event["name"], event["properties"]) for event in self.service.events()],
                         [("한글", "half \ufffd", {"1": "\ufffd\ufffd"})])

    def test_keeps_everything_private(self):
        agent = self.start_agent()
        self.post(agent, *self.opening())
        self.wait_for(lambda: os.path.exists(self.storage + "/events.sqlite-wal"))
        files = glob.glob("/dev/shm/TesSh?GIPC") + glob.glob(f"/dev/shm/TesSh?P{agent.pid}MQ*")
        self.assertEqual(len(files), 4)
        for path in files + glob.glob(self.storage + "/*"):
            self.assertEqual(os.stat(path).st_mode & 0o777, 0o600, path)

    def test_forgets_what_a_user_takes_back(self):
        self.service.status = 503
        events = (PROPERTY, '"1" "secret"'), (EVENT, '"a" "first"')
        self.run_session(*events)
        self.service.status = 200
        self.run_session(privacy=1)
        self.assertEqual([event["properties"] for event in self.service.events()], [{}])

        self.service.status = 503
        self.run_session(*events)
        self.service.status = 200
        self.run_session(privacy=0)
        self.run_session((EVENT, '"a" "second"'))
        self.assertEqual(self.service.names(), ["first", "second"])
        for path in glob.glob(self.storage + "/*"):
            with open(path, "rb") as file:
                self.assertNotIn(b"secret", file.read())

    def test_speaks_to_nobody_without_a_valid_certificate(self):
        self.run_session((EVENT, '"a" "kept"'), certificate="/etc/ssl/certs/ca-certificates.crt")
        good = self.url
        for bad in (good.replace("https", "http"), good.replace("127.0.0.1", "localhost"), ""):
            self.url = bad
            self.run_session()
        self.assertEqual(self.service.names(), [])
        self.url = good
        self.run_session()
        self.assertEqual(self.service.names(), ["kept"])

    def test_makes_do_with_any_storage(self):
        good = self.storage
        self.run_session()
        with open(good + "/events.sqlite", "r+b") as file:
            file.write(bytes(100))
        for storage in good, "/dev/null/folder", "":
            self.storage = storage
            self.run_session((EVENT, f'"a" "in {storage}"'))
        self.assertEqual(self.service.names(), ["in ", "in /dev/null/folder", "in " + good])

    def test_survives_a_service_in_trouble(self):
        port = self.service.port
        self.service.close()
        self.run_session((EVENT, '"a" "while down"'))
        self.service = Service(self.certificate, port)
        for status in (500, 404, 302):
            self.service.status = status
            self.run_session((EVENT, f'"a" "{status}"'))
        self.assertEqual(self.service.names(), [])

        # Recovers by itself, and takes longer than the agent's loop.
        agent = self.start_agent()
        self.post(agent, *self.opening())
        time.sleep(0.3)
        self.service.status, self.service.delay = 200, 0.3
        self.wait_for(lambda: len(self.service.names()) == 4)
        self.post(agent, QUIT)
        self.assert_ends_well(agent)
        self.assertEqual(self.service.names(), ["302", "404", "500", "while down"])

    def test_loses_only_what_the_service_refuses(self):
        self.service.refused = "bad"
        names = [f"{number:02}" for number in range(20)]
        self.run_session(*((EVENT, f'"a" "{name}"') for name in names[:7] + ["bad"] + names[7:]))
        self.run_session((EVENT, '"a" "later"'))
        self.assertEqual(self.service.names(), names + ["later"])

    def test_sends_less_where_it_was_too_much(self):
        self.service.most = 30_000
        names = [f"{number:03}" + "".join(chr(0x4E00 + byte) for byte in random.randbytes(1000))
                 for number in range(150)]  # each letter takes three bytes
        large = [(PROPERTY, f'"{index}" "{random.randbytes(7_000).hex()}"') for index in range(10)]
        agent = self.start_agent(stderr=subprocess.PIPE)
        self.post(agent, *self.opening(), *((EVENT, f'"a" "{name}"') for name in names), *large, (EVENT, '"a" "large"'),
                  *((PROPERTY, f'"{index}" ""') for index in range(10)), (EVENT, '"a" "later"'))
        self.wait_for(lambda: self.service.names() == names + ["later"])
        self.post(agent, QUIT)
        self.assertIn(b"dropped an event", agent.communicate(timeout=30)[1])
        self.assert_ends_well(agent)

    def test_goes_on_in_memory_when_the_disk_is_full(self):
        """A limit of the size of files stands in for the disk."""
        def limit_files():
            signal.signal(signal.SIGXFSZ, signal.SIG_IGN)
            resource.setrlimit(resource.RLIMIT_FSIZE, (100_000, 100_000))

        agent = self.start_agent(preexec_fn=limit_files)
        names = [f"{number:03}" for number in range(300)]
        self.post(agent, *self.opening(), (PROPERTY, '"1" "x"'), *((EVENT, f'"a" "{name}"') for name in names), QUIT)
        self.assert_ends_well(agent)
        self.run_session()
        self.assertEqual(self.service.names(), names)
        self.assertEqual({event["properties"]["1"] for event in self.service.events()}, {"x"})

    def test_heeds_no_files_or_locks_of_others(self):
        os.makedirs(self.storage)
        lock = os.open(self.storage, os.O_RDONLY)
        fcntl.flock(lock, fcntl.LOCK_EX)
        self.run_session((EVENT, '"a" "locked"'))
        os.close(lock)
        self.assertEqual(self.service.names(), ["locked"])
        if os.geteuid() != 0:
            self.skipTest("only root can give files away")
        for suffix in "", "-wal":
            self.storage += "/next"
            os.makedirs(self.storage)
            path = self.storage + "/events.sqlite" + suffix
            open(path, "w").close()
            os.chown(path, 65534, 65534)
            self.run_session((EVENT, f'"a" "beside {suffix}"'))
            self.assertEqual(os.stat(path).st_size, 0)
        self.assertEqual(self.service.names(), ["beside ", "beside -wal", "locked"])

    def test_leaves_nothing_behind_after_a_signal(self):
        def reset_signals():
            for number in signal.SIGINT, signal.SIGHUP:
                signal.signal(number, signal.SIG_DFL)

        for number in signal.SIGTERM, signal.SIGINT, signal.SIGHUP:
            agent = self.start_agent(preexec_fn=reset_signals)
            self.post(agent, *self.opening(), (EVENT, f'"a" "{number}"'))
            agent.send_signal(number)
            self.assert_ends_well(agent)
        self.assertEqual(self.service.names(), ["1", "15", "2"])

    def test_loses_and_doubles_nothing_when_killed(self):
        """A host knows by an empty mailbox that its events were taken. The agent dies while it sends them."""
        self.service.delay = 0.05
        expected = []
        for generation in range(4):
            agent = self.start_agent()
            names = [f"{generation}-{number:03}" for number in range(300)]
            self.post(agent, *self.opening(), *((EVENT, f'"a" "{name}"') for name in names))
            mailbox, = glob.glob(f"/dev/shm/TesShDP{agent.pid}MQ*")
            self.wait_for(lambda: self.is_empty(mailbox))
            time.sleep(0.04 * generation)
            agent.send_signal(signal.SIGKILL)
            agent.wait()
            expected += names
        self.run_session()
        self.assertEqual(self.service.names(), expected)

    @staticmethod
    def is_empty(mailbox):
        with open(mailbox, "rb") as file:
            file.seek(4108 + 4)
            return int.from_bytes(file.read(4), sys.byteorder) == 8

    def test_survives_crowds_and_damage(self):
        crowd = [self.start_agent() for _ in range(50)]
        for agent in crowd[1:]:
            self.post(agent, QUIT)
        for agent in crowd[1:]:
            self.assert_ends_well(agent)
        self.post(crowd[0], *self.opening())
        mailbox, = glob.glob(f"/dev/shm/TesShDP{crowd[0].pid}MQ*")
        self.wait_for(lambda: self.is_empty(mailbox))
        for _ in range(20):
            with open(mailbox, "r+b") as file:
                file.seek(4108 + 4)
                file.write(random.randbytes(64))
            time.sleep(0.01)
        self.wait_for(lambda: self.is_empty(mailbox))
        self.post(crowd[0], (EVENT, '"a" "after"'), QUIT)
        self.assert_ends_well(crowd[0])
        self.assertEqual(self.service.names(), ["after"])

    def test_takes_ten_thousand_events_of_two_hosts(self):
        agent = self.start_agent()
        self.post(agent, *self.opening())
        hosts = [threading.Thread(target=self.post, args=(agent, *((EVENT, f'"a" "{name}{number:04}"')
                                                                  for number in range(5000)))) for name in "xy"]
        for host in hosts:
            host.start()
        for host in hosts:
            host.join()
        self.post(agent, QUIT)
        self.assert_ends_well(agent)
        self.assertEqual(self.service.names(), [f"{name}{number:04}" for name in "xy" for number in range(5000)])
        self.assertEqual(max(self.service.keys.values()), 1)


if __name__ == "__main__":
    unittest.main()
