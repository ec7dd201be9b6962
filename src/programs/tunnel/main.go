// hv-tunnel: a WireGuard tunnel as an HTTP proxy on this computer. It needs no root and makes no network device.
//
// It reads one line of JSON with its configuration, writes events as lines of JSON, and ends when its input ends.
package main

import (
	"bufio"
	"encoding/json"
	"flag"
	"fmt"
	"io"
	"net"
	"os"
	"sync"
)

// The build sets it to the application's.
var version = "0.0.0"

type event map[string]any

var outputLock sync.Mutex

func say(news event) {
	outputLock.Lock()
	defer outputLock.Unlock()
	json.NewEncoder(os.Stdout).Encode(news)
}

// Only the code is told: the text of an error may quote a key.
func report(code string) { say(event{"event": "error", "code": code}) }

func quitOn(err error, code string) {
	if err != nil {
		report(code)
		os.Exit(1)
	}
}

func main() {
	wantsVersion := flag.Bool("version", false, "print the version")
	address := flag.String("listen", "127.0.0.1:0", "where the proxy listens")
	flag.Parse()
	if *wantsVersion {
		fmt.Println("hv-tunnel " + version)
		return
	}

	input := bufio.NewReader(os.Stdin)
	line, _ := input.ReadBytes('\n')
	var order struct{ Config, ProxyUser, ProxyPass string }
	quitOn(json.Unmarshal(line, &order), "config")
	go func() {
		io.Copy(io.Discard, input)
		os.Exit(0)
	}()

	config, err := parseConfig(order.Config)
	quitOn(err, "config")
	peers, err := config.findPeers()
	quitOn(err, "handshake")
	tunnel, err := openTunnel(config, peers)
	quitOn(err, "config")
	listener, err := net.Listen("tcp", *address)
	quitOn(err, "listen")

	say(event{"event": "ready", "http": listener.Addr().String()})
	go tunnel.reportFigures()
	quitOn(serveProxy(listener, order.ProxyUser, order.ProxyPass, tunnel.dial), "internal")
}
